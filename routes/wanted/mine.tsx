import { ComingScreen } from '@/components/shell/ComingScreen'

export default function MyWanted() {
  return <ComingScreen title="wanted:mine.title" />
}
