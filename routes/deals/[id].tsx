import { ComingScreen } from '@/components/shell/ComingScreen'

export default function DealDetail() {
  return <ComingScreen title="deal:title" />
}
