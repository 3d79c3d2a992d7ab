export { FollowsList as default } from '@/components/profile/FollowsList'
