export { NewWanted as default } from '@/components/market/NewWanted'
