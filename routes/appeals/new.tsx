export { NewAppeal as default } from '@/components/account/NewAppeal'
