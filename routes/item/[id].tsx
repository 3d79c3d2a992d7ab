export { ItemDetail as default } from '@/components/collection/ItemDetail'
