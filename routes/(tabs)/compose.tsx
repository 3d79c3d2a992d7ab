import { ComingScreen } from '@/components/shell/ComingScreen'

export default function Compose() {
  return <ComingScreen title="compose:title" />
}
