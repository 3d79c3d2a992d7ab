export { NewListing as default } from '@/components/market/NewListing'
