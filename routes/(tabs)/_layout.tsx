import { AppTabs } from '@/components/shell/AppTabs'

export default function TabsLayout() {
  return <AppTabs />
}
