import { ComingScreen } from '@/components/shell/ComingScreen'

export default function Reconsent() {
  return <ComingScreen title="auth:reconsent.title" />
}
