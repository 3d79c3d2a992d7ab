import { useState, type PropsWithChildren, type ReactNode } from 'react'
import { Pressable, Text, View, type StyleProp, type ViewStyle } from 'react-native'

import { Muted } from '@/components/contests/ContestText'
import { Icon } from '@/components/core/Icon'
import { useContestColors } from '@/lib/contests/look'

interface BoxProps extends PropsWithChildren {
  /** Gives the border the accent colour, for what is important now. */
  accent?: boolean
  style?: StyleProp<ViewStyle>
}

export function ContestCard({ accent = false, style, children }: BoxProps) {
  const { c } = useContestColors()
  const look = { backgroundColor: c.paper, borderColor: accent ? c.accent : c.line }
  return <View style={[CARD, look, style]}>{children}</View>
}

interface CalloutProps extends BoxProps {
  title?: string
  text?: string
}

/** A highlighted note. */
export function Callout({ title, text, accent = false, style, children }: CalloutProps) {
  const { c } = useContestColors()
  const look = { backgroundColor: c.soft, borderColor: accent ? c.accent : c.soft }
  return (
    <View style={[CALLOUT, look, style]}>
      {!!title && <Text style={{ color: c.ink, fontSize: 13, fontWeight: '700' }}>{title}</Text>}
      {!!text && (
        <Text style={{ color: c.ink, fontSize: 12, fontWeight: '400', lineHeight: 19 }}>
          {text}
        </Text>
      )}
      {children}
    </View>
  )
}

interface RulesBlockProps {
  title: string
  items: readonly string[]
  defaultOpen?: boolean
}

/** A list that can be expanded and collapsed. */
export function RulesBlock({ title, items, defaultOpen = false }: RulesBlockProps) {
  const { c } = useContestColors()
  const [isOpen, setOpen] = useState(defaultOpen)
  if (!items.length) return null
  return (
    <View style={{ borderTopWidth: 1, borderColor: c.line }}>
      <Pressable
        accessibilityRole="button"
        accessibilityState={{ expanded: isOpen }}
        onPress={() => setOpen(!isOpen)}
        style={RULES_HEAD}
      >
        <Text style={{ color: c.ink, fontSize: 12, fontWeight: '600' }}>{title}</Text>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={16} className="text-muted" />
      </Pressable>
      {isOpen &&
        items.map((item) => (
          <View key={item} style={{ flexDirection: 'row', gap: 8, paddingBottom: 6 }}>
            <Muted>•</Muted>
            <Muted style={{ flex: 1 }}>{item}</Muted>
          </View>
        ))}
    </View>
  )
}

interface TitledProps {
  title: string
  children: ReactNode
}

/** A part of a page under a small title. */
export function Titled({ title, children }: TitledProps) {
  const { c } = useContestColors()
  return (
    <View style={{ gap: 6 }}>
      <Text accessibilityRole="header" style={{ color: c.ink, fontSize: 13, fontWeight: '700' }}>
        {title}
      </Text>
      {children}
    </View>
  )
}

const CARD = { borderWidth: 1, borderRadius: 12, padding: 16 } as const
const CALLOUT = { borderWidth: 1, borderRadius: 9, padding: 13, gap: 4 } as const
const RULES_HEAD = {
  minHeight: 48,
  flexDirection: 'row',
  alignItems: 'center',
  justifyContent: 'space-between',
} as const
