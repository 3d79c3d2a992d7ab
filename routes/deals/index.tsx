export { MyDeals as default } from '@/components/market/MyDeals'
