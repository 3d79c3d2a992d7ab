export { NewAuction as default } from '@/components/market/NewAuction'
