export { ListingDetail as default } from '@/components/market/ListingDetail'
