import { ComingScreen } from '@/components/shell/ComingScreen'

export default function WantedBoard() {
  return <ComingScreen title="wanted:board.title" />
}
