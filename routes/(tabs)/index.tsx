import { ComingScreen } from '@/components/shell/ComingScreen'

export default function Feed() {
  return <ComingScreen title="tabs:home" />
}
