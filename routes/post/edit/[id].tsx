import { ComingScreen } from '@/components/shell/ComingScreen'

export default function PostEdit() {
  return <ComingScreen title="post:edit.title" />
}
