export { DealDetail as default } from '@/components/market/DealDetail'
