import { ComingScreen } from '@/components/shell/ComingScreen'

export default function WantedDetail() {
  return <ComingScreen title="wanted:title" />
}
