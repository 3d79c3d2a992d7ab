import { ComingScreen } from '@/components/shell/ComingScreen'

export default function GroupInvites() {
  return <ComingScreen title="groups:invites.title" />
}
