import { ComingScreen } from '@/components/shell/ComingScreen'

export default function MyBids() {
  return <ComingScreen title="auction:myBids.title" />
}
