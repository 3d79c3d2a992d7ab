import { ComingScreen } from '@/components/shell/ComingScreen'

export default function Discover() {
  return <ComingScreen title="tabs:discover" />
}
