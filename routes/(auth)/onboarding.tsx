import { AuthPage } from '@/components/shell/AuthPage'
import { Onboarding } from '@/components/shell/Onboarding'

export default function OnboardingRoute() {
  return (
    <AuthPage>
      <Onboarding />
    </AuthPage>
  )
}
