import { useTranslation } from 'react-i18next'

import { Button } from '@/components/core/Button'

/** Replaces the close button of a sheet that saves each change immediately. */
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
