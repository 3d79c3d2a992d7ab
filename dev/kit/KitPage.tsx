import { ScrollView, View } from 'react-native'

import { useInsets } from '@/lib/core/theme'

import { Categories } from './Categories'
import { Content } from './Content'
import { Controls } from './Controls'
import { Dialogs } from './Dialogs'
import { Forms } from './Forms'
import { LookSwitches } from './LookSwitches'
import { Pages } from './Pages'
import { Tokens } from './Tokens'

/** Most shared widgets, in their different states. */
export function KitPage() {
  const { top, bottom } = useInsets()
  return (
    <View className="flex-1 bg-paper">
      <View className="border-b border-line bg-surface px-4 pb-3" style={{ paddingTop: top + 12 }}>
        <LookSwitches />
      </View>
      <ScrollView contentContainerStyle={{ padding: 16, paddingBottom: bottom + 96 }}>
        <View className="w-full max-w-column gap-12 self-center">
          <Tokens />
          <Controls />
          <Forms />
          <Dialogs />
          <Categories />
          <Content />
          <Pages />
        </View>
      </ScrollView>
    </View>
  )
}
