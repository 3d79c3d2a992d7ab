export { Inbox as default } from '@/components/chat/Inbox'
