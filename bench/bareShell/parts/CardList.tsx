import { FlashList } from '@shopify/flash-list'
import { Image } from 'expo-image'
import { Pressable, Text, View } from 'react-native'

import type { Post } from './backend'

/** Cards of plain React Native elements: slightly fewer than in the app, and hardly styled. */
export const CardList = ({ posts }: { posts: Post[] }) => (
  <View style={{ flex: 1 }}>
    <FlashList
      data={posts}
      keyExtractor={({ id }) => id}
      renderItem={({ item }) => <Card post={item} />}
    />
  </View>
)

const Card = ({ post: { avatar, picture, profiles, caption } }: { post: Post }) => (
  <View style={{ paddingBottom: 16 }}>
    <View style={{ flexDirection: 'row' }}>
      <Pressable style={{ flexDirection: 'row', flex: 1 }}>
        <Image source={avatar} style={{ width: 32, height: 32 }} />
        <View>
          <Text>{profiles.display_name}</Text>
          <Text>{profiles.username}</Text>
        </View>
      </Pressable>
      <Buttons labels={['…']} />
    </View>
    <Pressable>
      <Image source={picture} style={{ width: 390, height: 440 }} transition={150} />
    </Pressable>
    <Buttons labels={['One', 'Two', 'Three', 'Four']} />
    <Buttons labels={['Like', '3', 'Comment', '4', 'Share', 'Save']} />
    <Text>
      <Text>{profiles.username}</Text> {caption}
    </Text>
  </View>
)

const Buttons = ({ labels }: { labels: string[] }) => (
  <View style={{ flexDirection: 'row', height: 44 }}>
    {labels.map((label) => (
      <Pressable key={label} accessibilityRole="button" accessibilityLabel={label}>
        <Text>{label}</Text>
      </Pressable>
    ))}
  </View>
)
