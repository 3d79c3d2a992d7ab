export { GroupInvites as default } from '@/components/chat/GroupInvites'
