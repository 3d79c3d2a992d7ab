import type { TestBackend } from '@/dev/testing/backend'

import { operator } from './members'

/** Inserts a row directly, without the rate limits for members. */
export async function add(backend: TestBackend, table: string, values: object): Promise<string> {
  const { data } = await operator(backend)
    .from(table)
    .insert(values)
    .select('id')
    .single()
    .throwOnError()
  return data.id
}

/** A product of the catalog, approved unless told otherwise. */
export const addCatalogItem = (backend: TestBackend, name: string, values: object = {}) =>
  add(backend, 'catalog_items', { category: 'figma', name, status: 'approved', ...values })

/** Changes a row as a moderator does. */
export async function moderate(backend: TestBackend, table: string, id: string, values: object) {
  await operator(backend).from(table).update(values).eq('id', id).throwOnError()
}

export async function stored(backend: TestBackend, table: string, id: string) {
  const { data } = await operator(backend).from(table).select().eq('id', id).single().throwOnError()
  return data
}
