import { FlashList } from '@shopify/flash-list'
import { Text, View } from 'react-native'

const ROWS = Array.from({ length: 200 }, (_, index) => `Row ${index}`)

/** As long as the app's feed and drawn by the same list, but nearly nothing to draw. */
export default function List() {
  return (
    <View style={{ flex: 1 }}>
      <FlashList
        data={ROWS}
        renderItem={({ item }) => (
          <View style={{ height: 620 }}>
            <Text>{item}</Text>
          </View>
        )}
      />
    </View>
  )
}
