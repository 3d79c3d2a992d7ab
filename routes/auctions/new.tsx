import { ComingScreen } from '@/components/shell/ComingScreen'

export default function NewAuction() {
  return <ComingScreen title="auction:create.title" />
}
