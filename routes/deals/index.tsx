import { ComingScreen } from '@/components/shell/ComingScreen'

export default function MyDeals() {
  return <ComingScreen title="market:index.dealsTitle" />
}
