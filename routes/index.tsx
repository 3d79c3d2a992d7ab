import { Text, View } from 'react-native'

export default function Home() {
  return (
    <View className="flex-1 items-center justify-center bg-white dark:bg-black">
      <Text className="text-lg text-black dark:text-white">雲櫃手記</Text>
    </View>
  )
}
