export { ConversationPins as default } from '@/components/chat/ConversationPins'
