import { ComingScreen } from '@/components/shell/ComingScreen'

export default function CabinetLab() {
  return <ComingScreen title="collection:cabinetLab.title" />
}
