export { SystemSettings as default } from '@/components/account/SystemSettings'
