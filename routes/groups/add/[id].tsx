import { ComingScreen } from '@/components/shell/ComingScreen'

export default function AddGroupMembers() {
  return <ComingScreen title="groups:add.title" />
}
