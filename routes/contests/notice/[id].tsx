export { ContestNotice as default } from '@/components/contests/ContestNotice'
