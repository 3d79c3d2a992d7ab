import { ComingScreen } from '@/components/shell/ComingScreen'

export default function AuctionDetail() {
  return <ComingScreen title="auction:title" />
}
