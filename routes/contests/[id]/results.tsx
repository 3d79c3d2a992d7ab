import { ComingScreen } from '@/components/shell/ComingScreen'

export default function ContestResultsScreen() {
  return <ComingScreen title="contest:results.title" />
}
