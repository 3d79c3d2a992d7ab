export { ContestsHome as default } from '@/components/contests/ContestHub'
