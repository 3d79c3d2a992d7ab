import { ComingScreen } from '@/components/shell/ComingScreen'

export default function MarketBrowse() {
  return <ComingScreen title="market:browse.title" />
}
