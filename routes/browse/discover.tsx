import { Redirect, useLocalSearchParams } from 'expo-router'

export default function BrowseDiscover() {
  return <Redirect href={{ pathname: '/(tabs)/discover', params: useLocalSearchParams() }} />
}
