import { ComingScreen } from '@/components/shell/ComingScreen'

export default function ContestNoticeScreen() {
  return <ComingScreen title="contest:notice.title" />
}
