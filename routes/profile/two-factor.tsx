export { TwoFactor as default } from '@/components/account/TwoFactor'
