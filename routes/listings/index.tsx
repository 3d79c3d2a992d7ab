import { ComingScreen } from '@/components/shell/ComingScreen'

export default function MyListings() {
  return <ComingScreen title="listing:mine.title" />
}
