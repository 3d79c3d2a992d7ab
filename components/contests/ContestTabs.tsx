import { Pressable, Text, View } from 'react-native'

import { useContestColors } from '@/lib/contests/look'

interface TabsProps<Key extends string> {
  items: readonly { key: Key; label: string }[]
  value: Key
  onChange: (key: Key) => void
}

/** Tabs that look like pills. */
export function PillTabs<Key extends string>({ items, value, onChange }: TabsProps<Key>) {
  const { c } = useContestColors()
  return (
    <View accessibilityRole="tablist" style={{ flexDirection: 'row', flexWrap: 'wrap', gap: 6 }}>
      {items.map(({ key, label }) => {
        const selected = key === value
        return (
          <Pressable
            key={key}
            accessibilityRole="tab"
            accessibilityState={{ selected }}
            hitSlop={4}
            onPress={() => onChange(key)}
            className="active:opacity-70"
            style={[PILL, selected && { backgroundColor: c.ink }]}
          >
            <Text
              style={{
                color: selected ? c.bg : c.muted,
                fontSize: 13,
                fontWeight: selected ? '700' : '500',
              }}
            >
              {label}
            </Text>
          </Pressable>
        )
      })}
    </View>
  )
}

/** Pills that filter a list. */
export function FilterPills<Key extends string>({ items, value, onChange }: TabsProps<Key>) {
  const { c } = useContestColors()
  return (
    <View style={{ flexDirection: 'row', flexWrap: 'wrap', gap: 8 }}>
      {items.map(({ key, label }) => {
        const selected = key === value
        return (
          <Pressable
            key={key}
            accessibilityRole="button"
            accessibilityState={{ selected }}
            hitSlop={5}
            onPress={() => onChange(key)}
            className="active:opacity-70"
            style={[
              FILTER,
              {
                backgroundColor: selected ? c.soft : c.paper,
                borderColor: selected ? c.ink : c.line,
              },
            ]}
          >
            <Text style={{ color: c.ink, fontSize: 12, fontWeight: '400' }}>{label}</Text>
          </Pressable>
        )
      })}
    </View>
  )
}

/** Tabs with an underline. */
export function UnderlineTabs<Key extends string>({ items, value, onChange }: TabsProps<Key>) {
  const { c } = useContestColors()
  return (
    <View accessibilityRole="tablist" style={[UNDERLINED, { borderColor: c.line }]}>
      {items.map(({ key, label }) => {
        const selected = key === value
        return (
          <Pressable
            key={key}
            accessibilityRole="tab"
            accessibilityState={{ selected }}
            onPress={() => onChange(key)}
            className="active:opacity-70"
            style={[TAB, selected && { borderColor: c.accent }]}
          >
            <Text
              style={{
                color: selected ? c.ink : c.muted,
                fontSize: 14,
                fontWeight: selected ? '700' : '500',
              }}
            >
              {label}
            </Text>
          </Pressable>
        )
      })}
    </View>
  )
}

const PILL = {
  minHeight: 36,
  justifyContent: 'center',
  paddingHorizontal: 14,
  borderRadius: 30,
} as const
const FILTER = {
  minHeight: 34,
  justifyContent: 'center',
  paddingHorizontal: 12,
  borderWidth: 1,
  borderRadius: 20,
} as const
const UNDERLINED = { flexDirection: 'row', gap: 25, borderBottomWidth: 1 } as const
const TAB = {
  minHeight: 44,
  justifyContent: 'center',
  borderBottomWidth: 2,
  borderColor: 'transparent',
  marginBottom: -1,
} as const
