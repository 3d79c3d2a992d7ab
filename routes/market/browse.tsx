export { MarketBrowse as default } from '@/components/market/MarketBrowse'
