export { ContestResults as default } from '@/components/contests/ContestResults'
