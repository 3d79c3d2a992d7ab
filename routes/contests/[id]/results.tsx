export { ContestResultsScreen as default } from '@/components/contests/ContestResultsScreen'
