import { ComingScreen } from '@/components/shell/ComingScreen'

export default function ConversationPins() {
  return <ComingScreen title="chat:pins.title" />
}
