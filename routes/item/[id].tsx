import { ComingScreen } from '@/components/shell/ComingScreen'

export default function ItemDetail() {
  return <ComingScreen title="catalog:item.title" />
}
