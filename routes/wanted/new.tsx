import { ComingScreen } from '@/components/shell/ComingScreen'

export default function NewWanted() {
  return <ComingScreen title="wanted:create.title" />
}
