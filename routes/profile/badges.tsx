import { ComingScreen } from '@/components/shell/ComingScreen'

export default function BadgesScreen() {
  return <ComingScreen title="badges:title" />
}
