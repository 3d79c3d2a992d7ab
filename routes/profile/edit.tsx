import { ComingScreen } from '@/components/shell/ComingScreen'

export default function EditProfile() {
  return <ComingScreen title="profile:edit.title" />
}
