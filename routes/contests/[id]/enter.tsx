import { ComingScreen } from '@/components/shell/ComingScreen'

export default function ContestEnterScreen() {
  return <ComingScreen title="contest:enter.title" />
}
