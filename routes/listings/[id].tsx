import { ComingScreen } from '@/components/shell/ComingScreen'

export default function ListingDetail() {
  return <ComingScreen title="listing:detail.title" />
}
