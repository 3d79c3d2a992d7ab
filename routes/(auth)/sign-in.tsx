import { AuthPage } from '@/components/shell/AuthPage'
import { SignIn } from '@/components/shell/SignIn'

export default function SignInRoute() {
  return (
    <AuthPage>
      <SignIn />
    </AuthPage>
  )
}
