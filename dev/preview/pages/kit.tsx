export { KitPage as default } from '@/dev/kit/KitPage'
