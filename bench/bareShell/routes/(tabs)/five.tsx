import { Text } from 'react-native'

export default function Five() {
  return <Text>five</Text>
}
