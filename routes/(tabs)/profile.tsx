import { ComingScreen } from '@/components/shell/ComingScreen'

export default function Profile() {
  return <ComingScreen title="tabs:profile" />
}
