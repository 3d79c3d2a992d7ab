export { GroupOrderDetail as default } from '@/components/group-orders/GroupOrderDetail'
