export { EnterContest as default } from '@/components/contests/EnterContest'
