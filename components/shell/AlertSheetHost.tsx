import { useRef } from 'react'
import { Pressable, Text, View, type AlertButton } from 'react-native'

import { Sheet } from '@/components/core/Sheet'
import { useActionList } from '@/lib/core/alerts'

const STYLES = {
  default: 'text-ink',
  destructive: 'text-danger',
  cancel: 'text-muted',
} as const

/** Shows the action lists that are too long for a system alert; mounted once, by the root layout. */
export function AlertSheetHost() {
  const { list, open } = useActionList()
  const chosen = useRef<AlertButton>(undefined)

  const close = (button?: AlertButton) => {
    chosen.current = button ?? list?.buttons.find(({ style }) => style === 'cancel')
    useActionList.setState({ open: false })
  }
  const runChosen = () => {
    const button = chosen.current
    chosen.current = undefined
    button?.onPress?.()
  }

  return (
    <Sheet
      visible={open}
      onClose={() => close()}
      onClosed={runChosen}
      title={list?.title}
      action={null}
    >
      {!!list?.message && <Text className="px-5 pb-3 text-sm text-muted">{list.message}</Text>}
      <View className="px-3">
        {list?.buttons.map((button, index) => (
          <Pressable
            key={index}
            accessibilityRole="button"
            onPress={() => close(button)}
            className="min-h-12 justify-center rounded-xl px-2 py-2.5 active:bg-muted/10"
          >
            <Text className={`text-base font-semibold ${STYLES[button.style ?? 'default']}`}>
              {button.text}
            </Text>
          </Pressable>
        ))}
      </View>
    </Sheet>
  )
}
