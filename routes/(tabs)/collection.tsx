export { Collection as default } from '@/components/collection/Collection'
