export { UserProfile as default } from '@/components/profile/UserProfile'
