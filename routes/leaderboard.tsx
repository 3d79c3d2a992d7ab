import { ComingScreen } from '@/components/shell/ComingScreen'

export default function Leaderboard() {
  return <ComingScreen title="leaderboard:title" />
}
