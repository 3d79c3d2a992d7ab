export { MyBids as default } from '@/components/market/MyBids'
