export { NewGroupOrder as default } from '@/components/group-orders/NewGroupOrder'
