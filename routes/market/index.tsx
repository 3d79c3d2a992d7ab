export { MarketHub as default } from '@/components/market/MarketHub'
