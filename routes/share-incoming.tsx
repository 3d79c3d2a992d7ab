export { ShareIncoming as default } from '@/components/compose/ShareIncoming'
