import { ComingScreen } from '@/components/shell/ComingScreen'

export default function ShareIncoming() {
  return <ComingScreen title="share:title" />
}
