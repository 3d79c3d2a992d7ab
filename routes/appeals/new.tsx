import { ComingScreen } from '@/components/shell/ComingScreen'

export default function NewAppeal() {
  return <ComingScreen title="appeal:title" />
}
