export { ExploreGroups as default } from '@/components/chat/ExploreGroups'
