import { ComingScreen } from '@/components/shell/ComingScreen'

export default function CatalogSubmit() {
  return <ComingScreen title="catalog:submit.title" />
}
