export { EditListing as default } from '@/components/market/EditListing'
