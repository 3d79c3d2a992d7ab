export { ContestEntries as default } from '@/components/contests/ContestEntries'
