export { KitPage } from '@/dev/kit/KitPage'
