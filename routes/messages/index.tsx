import { ComingScreen } from '@/components/shell/ComingScreen'

export default function Inbox() {
  return <ComingScreen title="chat:inbox.title" />
}
