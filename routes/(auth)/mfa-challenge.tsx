import { AuthPage } from '@/components/shell/AuthPage'
import { MfaChallenge } from '@/components/shell/MfaChallenge'

export default function MfaChallengeRoute() {
  return (
    <AuthPage>
      <MfaChallenge />
    </AuthPage>
  )
}
