import { Text } from 'react-native'

import { goMention, splitMentions } from '@/lib/post/mentions'

interface MentionTextProps {
  text: string
  className?: string
  selectable?: boolean
  onLongPress?: () => void
  /** Called on a tap on a mention. By default, the member's profile opens. */
  onMention?: (username: string) => void
}

/** A text written by a member, in which mentions can be tapped. */
export function MentionText({ text, onMention, ...rest }: MentionTextProps) {
  return (
    <Text {...rest}>
      {splitMentions(text).map((run, index) => {
        const { username } = run
        if (!username) return run.text
        return (
          <Text
            key={index}
            accessibilityRole="link"
            suppressHighlighting
            onPress={() => (onMention ? onMention(username) : void goMention(username))}
            className="font-bold text-accent"
          >
            {run.text}
          </Text>
        )
      })}
    </Text>
  )
}
