import { Text, View } from 'react-native'

import { Muted } from '@/components/contests/ContestText'
import { Icon } from '@/components/core/Icon'
import { useContestColors } from '@/lib/contests/look'

export function Medal({ size }: { size: number }) {
  const { c } = useContestColors()
  return (
    <View
      style={{
        width: size,
        height: size * 1.1,
        alignItems: 'center',
        justifyContent: 'center',
        borderRadius: size / 2.4,
        borderBottomLeftRadius: size / 2,
        borderBottomRightRadius: size / 2,
        backgroundColor: c.honorBg,
      }}
    >
      <Icon name="star" size={size / 2} color={c.honor} />
    </View>
  )
}

/** The awards that a contest offers. */
export function RewardRow({ title, body }: { title: string; body?: string }) {
  const { c } = useContestColors()
  return (
    <View
      style={{
        flexDirection: 'row',
        alignItems: 'center',
        gap: 12,
        padding: 12,
        borderWidth: 1,
        borderRadius: 9,
        borderColor: c.line,
        backgroundColor: c.paper,
      }}
    >
      <Medal size={28} />
      <View style={{ flex: 1, gap: 2 }}>
        <Text style={{ color: c.honor, fontSize: 12, fontWeight: '700' }}>{title}</Text>
        {!!body && <Muted>{body}</Muted>}
      </View>
    </View>
  )
}
