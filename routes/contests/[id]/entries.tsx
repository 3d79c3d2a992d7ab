import { ComingScreen } from '@/components/shell/ComingScreen'

export default function ContestEntriesScreen() {
  return <ComingScreen title="contest:entries.title" />
}
