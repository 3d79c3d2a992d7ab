export { CatalogSubmit as default } from '@/components/collection/CatalogSubmit'
