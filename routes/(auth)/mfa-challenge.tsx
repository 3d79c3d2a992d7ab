import { ComingScreen } from '@/components/shell/ComingScreen'

export default function MfaChallenge() {
  return <ComingScreen title="auth:twoFactor.title" />
}
