export { MyListings as default } from '@/components/market/MyListings'
