export { ContestDetailScreen as default } from '@/components/contests/ContestDetailScreen'
