import { AuthPage } from '@/components/shell/AuthPage'
import { Reconsent } from '@/components/shell/Reconsent'

export default function ReconsentRoute() {
  return (
    <AuthPage>
      <Reconsent />
    </AuthPage>
  )
}
