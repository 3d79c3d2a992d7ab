import { useQuery } from '@tanstack/react-query'
import { ActivityIndicator } from 'react-native'

import { feed } from '../../parts/backend'
import { CardList } from '../../parts/CardList'

export default function Home() {
  const { data } = useQuery(feed)
  return data ? <CardList posts={data} /> : <ActivityIndicator />
}
