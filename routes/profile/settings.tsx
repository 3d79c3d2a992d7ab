import { ComingScreen } from '@/components/shell/ComingScreen'

export default function SystemSettings() {
  return <ComingScreen title="settings:title" />
}
