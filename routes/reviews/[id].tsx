export { ReviewsList as default } from '@/components/market/ReviewsList'
