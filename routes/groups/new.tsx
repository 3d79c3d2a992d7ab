import { ComingScreen } from '@/components/shell/ComingScreen'

export default function NewGroup() {
  return <ComingScreen title="groups:new.title" />
}
