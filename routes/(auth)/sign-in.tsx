import { ComingScreen } from '@/components/shell/ComingScreen'

export default function SignIn() {
  return <ComingScreen title="auth:browse.signIn" />
}
