export { ContestNoticeScreen as default } from '@/components/contests/ContestNoticeScreen'
