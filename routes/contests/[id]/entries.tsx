export { ContestEntriesScreen as default } from '@/components/contests/ContestEntriesScreen'
