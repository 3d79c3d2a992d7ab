export { ListingPage as default } from '@/components/market/ListingPage'
