import { Text } from 'react-native'

export default function Four() {
  return <Text>four</Text>
}
