import { Redirect } from 'expo-router'

export default function Browse() {
  return <Redirect href="/(tabs)" />
}
