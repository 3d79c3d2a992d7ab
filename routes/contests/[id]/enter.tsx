export { ContestEnterScreen as default } from '@/components/contests/ContestEnterScreen'
