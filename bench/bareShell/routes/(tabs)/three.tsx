import { Text } from 'react-native'

export default function Three() {
  return <Text>three</Text>
}
