export { ChatRoom as default } from '@/components/chat/ChatRoom'
