import { FlashList } from '@shopify/flash-list'
import { Image } from 'expo-image'
import { Pressable, Text, View } from 'react-native'

const CARDS = Array.from({ length: 110 }, (_, index) => `Card ${index}`)
const PICTURE = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"><rect width="8" height="8"/></svg>',
)}`

/** Elements of the framework alone, somewhat fewer than the app's cards have, hardly styled. */
export default function Cards() {
  return (
    <View style={{ flex: 1 }}>
      <FlashList
        data={CARDS}
        renderItem={({ item }) => (
          <View style={{ paddingBottom: 16 }}>
            <View style={{ flexDirection: 'row' }}>
              <Pressable style={{ flexDirection: 'row', flex: 1 }}>
                <Image source={PICTURE} style={{ width: 32, height: 32 }} />
                <View>
                  <Text>{item}</Text>
                  <Text>{item}</Text>
                </View>
              </Pressable>
              <Button label="…" />
            </View>
            <Pressable>
              <Image source={PICTURE} style={{ width: 390, height: 440 }} transition={150} />
            </Pressable>
            <Buttons labels={['One', 'Two', 'Three', 'Four']} />
            <Buttons labels={['Like', item, 'Comment', '3', 'Share', 'Save']} />
            <View>
              <Text>
                <Text>{item}</Text> {item}
              </Text>
            </View>
          </View>
        )}
      />
    </View>
  )
}

const Buttons = ({ labels }: { labels: string[] }) => (
  <View style={{ flexDirection: 'row', height: 44 }}>
    {labels.map((label, place) => (
      <Button key={place} label={label} />
    ))}
  </View>
)

const Button = ({ label }: { label: string }) => (
  <Pressable>
    <Text>{label}</Text>
  </Pressable>
)
