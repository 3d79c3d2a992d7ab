export { WantedBoard as default } from '@/components/market/WantedBoard'
