import { ComingScreen } from '@/components/shell/ComingScreen'

export default function Onboarding() {
  return <ComingScreen title="auth:browse.complete" />
}
