import { useRef } from 'react'
import { View, type LayoutChangeEvent, type ScrollView } from 'react-native'
import type { AnimatedRef } from 'react-native-reanimated'

import { TextField } from '@/components/core/TextField'
import { HashtagCategorySuggestions, MentionSuggestions } from '@/components/post/TextSuggestions'
import { useUncovering } from '@/lib/core/screens/uncovering'
import { useMentionSuggestions } from '@/lib/post/mentions'
import { CAPTION_MAX, type PostLabelsState } from '@/lib/post/postLabels'

/** The height of a label and of four lines: when the page scrolls, they all stay on the screen. */
const SHORT_FIELD = 150

interface CaptionFieldProps {
  labels: PostLabelsState
  /** The page's scroll view, which scrolls to the suggestions. */
  scrollableRef: AnimatedRef<ScrollView>
  label?: string
  placeholder: string
  disabled?: boolean
  /** Whether typing `@` suggests members. */
  suggestsMembers?: boolean
}

/** The text of a post, with suggestions for the word that is being typed. */
export function CaptionField({
  labels: { caption, setCaption, hashtags },
  scrollableRef,
  label,
  placeholder,
  disabled = false,
  suggestsMembers = false,
}: CaptionFieldProps) {
  const mentions = useMentionSuggestions(caption, setCaption, suggestsMembers)
  const uncover = useUncovering(scrollableRef)
  const cursor = useRef(0)
  // Further up in a long text, the line that is being typed would leave the screen, and Android would
  // scroll back to it with the next letter.
  const uncoverNearEnd = (event: LayoutChangeEvent) => {
    const isShort = event.nativeEvent.layout.y <= SHORT_FIELD
    if (isShort || !caption.slice(cursor.current).trim()) uncover(event)
  }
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
          cursor.current = event.nativeEvent.selection.end
        }}
      />
      <MentionSuggestions
        items={mentions.suggestions}
        onPick={mentions.applyMention}
        onLayout={uncoverNearEnd}
      />
      <HashtagCategorySuggestions
        items={hashtags.suggestions}
        onPick={hashtags.apply}
        onLayout={uncoverNearEnd}
      />
    </View>
  )
}
