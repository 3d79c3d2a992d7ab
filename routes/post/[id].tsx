export { PostDetail as default } from '@/components/post/PostDetail'
