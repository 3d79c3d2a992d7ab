import { ComingScreen } from '@/components/shell/ComingScreen'

export default function MyJoins() {
  return <ComingScreen title="market:index.myJoinsTitle" />
}
