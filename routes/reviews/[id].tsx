import { ComingScreen } from '@/components/shell/ComingScreen'

export default function ReviewsList() {
  return <ComingScreen title="review:list.title" />
}
