import { ComingScreen } from '@/components/shell/ComingScreen'

export default function ManageGroupOrder() {
  return <ComingScreen title="groupbuy:manage.title" />
}
