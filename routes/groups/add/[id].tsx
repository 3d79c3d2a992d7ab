export { AddGroupMembers as default } from '@/components/chat/AddGroupMembers'
