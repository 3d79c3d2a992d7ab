import { ComingScreen } from '@/components/shell/ComingScreen'

export default function ChatRoom() {
  return <ComingScreen title="chat:inbox.title" />
}
