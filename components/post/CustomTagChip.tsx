import { useTranslation } from 'react-i18next'

import { HashChip } from '@/components/post/HashChip'

interface CustomTagChipProps {
  tag: string
  onPress?: (tag: string) => void
}

/** A hashtag that isn't a category, and looks less prominent than one. */
export function CustomTagChip({ tag, onPress }: CustomTagChipProps) {
  const { t } = useTranslation('discover')
  return (
    <HashChip
      quiet
      text={`#${tag}`}
      label={t('guide.tagChipAction', { tag })}
      onPress={onPress && (() => onPress(tag))}
    />
  )
}
