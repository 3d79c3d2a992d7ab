export { NewGroup as default } from '@/components/chat/NewGroup'
