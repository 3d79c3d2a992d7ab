import { ComingScreen } from '@/components/shell/ComingScreen'

export default function Notifications() {
  return <ComingScreen title="notifications:title" />
}
