import { ComingScreen } from '@/components/shell/ComingScreen'

export default function FollowsList() {
  return <ComingScreen title="profile:follows.title.followers" />
}
