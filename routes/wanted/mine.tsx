export { MyWanted as default } from '@/components/market/MyWanted'
