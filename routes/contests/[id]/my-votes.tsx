export { MyVotesScreen as default } from '@/components/contests/MyVotesScreen'
