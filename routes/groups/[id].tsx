import { ComingScreen } from '@/components/shell/ComingScreen'

export default function GroupInfo() {
  return <ComingScreen title="groups:info.title" />
}
