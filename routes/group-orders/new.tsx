import { ComingScreen } from '@/components/shell/ComingScreen'

export default function NewGroupOrder() {
  return <ComingScreen title="groupbuy:shared.title" />
}
