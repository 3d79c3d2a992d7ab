import { Text, View } from 'react-native'

import { BrandWordmark } from '@/components/core/BrandWordmark'

export function SignIn({ contextHint }: { contextHint?: string; onBrowse?: () => void }) {
  return (
    <View className="items-center gap-4 p-6">
      <BrandWordmark height={30} />
      <Text className="text-center text-sm text-muted">{contextHint}</Text>
    </View>
  )
}
