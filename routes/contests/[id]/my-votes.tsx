export { MyVotes as default } from '@/components/contests/MyVotes'
