export { Leaderboard as default } from '@/components/profile/Leaderboard'
