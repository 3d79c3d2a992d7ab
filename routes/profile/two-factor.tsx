import { ComingScreen } from '@/components/shell/ComingScreen'

export default function TwoFactor() {
  return <ComingScreen title="auth:twoFactor.title" />
}
