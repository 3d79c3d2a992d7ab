import { ComingScreen } from '@/components/shell/ComingScreen'

export default function PostDetail() {
  return <ComingScreen title="post:title" />
}
