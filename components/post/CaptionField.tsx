import { View } from 'react-native'

import { TextField } from '@/components/core/TextField'
import { HashtagCategorySuggestions, MentionSuggestions } from '@/components/post/TextSuggestions'
import { useMentionSuggestions } from '@/lib/post/mentions'
import { CAPTION_MAX, type PostLabelsState } from '@/lib/post/postLabels'

interface CaptionFieldProps {
  labels: PostLabelsState
  label?: string
  placeholder: string
  disabled?: boolean
  /** Whether typing `@` suggests members. */
  suggestsMembers?: boolean
}

/** The text of a post, with suggestions for the word that is being typed. */
export function CaptionField({
  labels: { caption, setCaption, hashtags },
  label,
  placeholder,
  disabled = false,
  suggestsMembers = false,
}: CaptionFieldProps) {
  const mentions = useMentionSuggestions(caption, setCaption, suggestsMembers)
  return (
    <View className="gap-2">
      <TextField
        multiline
        label={label}
        placeholder={placeholder}
        maxLength={CAPTION_MAX}
        editable={!disabled}
        value={caption}
        onChangeText={setCaption}
        selection={mentions.selection ?? hashtags.selection}
        onSelectionChange={(event) => {
          mentions.onSelectionChange(event)
          hashtags.onSelectionChange(event)
        }}
      />
      <MentionSuggestions items={mentions.suggestions} onPick={mentions.applyMention} />
      <HashtagCategorySuggestions items={hashtags.suggestions} onPick={hashtags.apply} />
    </View>
  )
}
