export { PostEdit as default } from '@/components/post/PostEdit'
