export { Discover as default } from '@/components/feed/Discover'
