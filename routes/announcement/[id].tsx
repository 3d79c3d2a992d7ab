import { ComingScreen } from '@/components/shell/ComingScreen'

export default function AnnouncementDetail() {
  return <ComingScreen title="announcement:title" />
}
