import { ComingScreen } from '@/components/shell/ComingScreen'

export default function MyVotesScreen() {
  return <ComingScreen title="contest:myVotes.title" />
}
