export { ManageGroupOrder as default } from '@/components/group-orders/ManageGroupOrder'
