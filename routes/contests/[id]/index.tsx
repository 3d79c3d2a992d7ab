export { ContestDetail as default } from '@/components/contests/ContestDetail'
