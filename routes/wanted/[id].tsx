export { WantedDetail as default } from '@/components/market/WantedDetail'
