import { Redirect, useLocalSearchParams } from 'expo-router'

export default function BrowseUser() {
  const { id } = useLocalSearchParams<{ id: string }>()
  return <Redirect href={{ pathname: '/user/[id]', params: { id } }} />
}
