import { ComingScreen } from '@/components/shell/ComingScreen'

export default function GroupOrderDetail() {
  return <ComingScreen title="groupbuy:shared.title" />
}
