import { type SchemaCache } from './schemaCache'

/** A short description of what can be called, for tools that ask the root address. */
export function describeSchema({ tables, procedures }: SchemaCache, baseUrl: string): object {
  const { host } = new URL(baseUrl)
  const answers = { responses: { 200: { description: 'OK' } } }
  const tablePaths = [...tables.keys()].map((name) => [
    `/${name}`,
    { get: answers, post: answers, patch: answers, delete: answers },
  ])
  const procedurePaths = [...procedures.keys()].map((name) => [`/rpc/${name}`, { post: answers }])
  return {
    swagger: '2.0',
    info: { title: 'REST', version: '1' },
    host,
    basePath: '/rest/v1',
    schemes: ['http'],
    paths: Object.fromEntries([...tablePaths, ...procedurePaths]),
    definitions: Object.fromEntries(
      [...tables.values()].map((table) => [
        table.name,
        {
          type: 'object',
          properties: Object.fromEntries(
            [...table.columns.values()].map(({ name, type }) => [name, { format: type }]),
          ),
        },
      ]),
    ),
  }
}
