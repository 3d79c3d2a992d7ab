import { ComingScreen } from '@/components/shell/ComingScreen'

export default function Market() {
  return <ComingScreen title="market:index.title" />
}
