export { AuctionPage as default } from '@/components/market/AuctionPage'
