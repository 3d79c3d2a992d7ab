export { Compose as default } from '@/components/compose/Compose'
