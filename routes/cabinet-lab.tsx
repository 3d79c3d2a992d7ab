export { CabinetLab as default } from '@/components/cabinet/CabinetLab'
