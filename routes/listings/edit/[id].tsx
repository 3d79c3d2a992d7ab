import { ComingScreen } from '@/components/shell/ComingScreen'

export default function EditListing() {
  return <ComingScreen title="listing:edit.title" />
}
