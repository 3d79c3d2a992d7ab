export { Notifications as default } from '@/components/account/Notifications'
