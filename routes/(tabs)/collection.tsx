import { ComingScreen } from '@/components/shell/ComingScreen'

export default function Collection() {
  return <ComingScreen title="collection:title" />
}
