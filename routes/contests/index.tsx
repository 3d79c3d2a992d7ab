import { ComingScreen } from '@/components/shell/ComingScreen'

export default function ContestsHome() {
  return <ComingScreen title="contest:title" />
}
