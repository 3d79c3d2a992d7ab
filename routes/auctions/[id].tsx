export { AuctionDetail as default } from '@/components/market/AuctionDetail'
