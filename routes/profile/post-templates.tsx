export { PostTemplatesPage as default } from '@/components/compose/PostTemplatesPage'
