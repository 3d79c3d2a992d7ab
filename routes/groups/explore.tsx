import { ComingScreen } from '@/components/shell/ComingScreen'

export default function ExploreGroups() {
  return <ComingScreen title="groups:explore.title" />
}
