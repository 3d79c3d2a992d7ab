export { AnnouncementDetail as default } from '@/components/account/AnnouncementDetail'
