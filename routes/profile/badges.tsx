export { BadgesScreen as default } from '@/components/profile/BadgesScreen'
