import { ComingScreen } from '@/components/shell/ComingScreen'

export default function UserProfile() {
  return <ComingScreen title="profile:user.title" />
}
