import { useTranslation } from 'react-i18next'

import { Button } from '@/components/core/Button'

/** Closes a sheet whose changes are stored already, in place of the cross. */
export function DoneButton({ onPress }: { onPress: () => void }) {
  const { t } = useTranslation('profile')
  return (
    <Button
      size="sm"
      variant="ghost"
      label={t('reorder.done')}
      onPress={onPress}
      className="-mr-4"
    />
  )
}
