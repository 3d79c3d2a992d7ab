export { GroupInfo as default } from '@/components/chat/GroupInfo'
