import { ComingScreen } from '@/components/shell/ComingScreen'

export default function NewListing() {
  return <ComingScreen title="listing:new.title" />
}
