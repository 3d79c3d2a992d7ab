export { MyJoins as default } from '@/components/group-orders/MyJoins'
