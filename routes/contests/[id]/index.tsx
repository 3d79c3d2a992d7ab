import { ComingScreen } from '@/components/shell/ComingScreen'

export default function ContestDetailScreen() {
  return <ComingScreen title="contest:detail.title" />
}
