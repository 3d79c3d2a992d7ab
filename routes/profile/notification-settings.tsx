export { NotificationSettings as default } from '@/components/account/NotificationSettings'
