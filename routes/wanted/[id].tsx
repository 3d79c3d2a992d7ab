export { WantedPage as default } from '@/components/market/WantedPage'
