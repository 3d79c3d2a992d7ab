import { ComingScreen } from '@/components/shell/ComingScreen'

export default function PostTemplatesPage() {
  return <ComingScreen title="compose:template.manage.title" />
}
