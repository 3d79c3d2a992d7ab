import { NAMESPACES, resources } from './catalogs'

type Texts = Map<string, string>

/** The texts of a catalog by their dotted keys, in the order in which they stand. */
function flatten(catalog: object, path = '', texts: Texts = new Map()): Texts {
  for (const [name, value] of Object.entries(catalog)) {
    const key = path ? `${path}.${name}` : name
    if (typeof value === 'object' && value !== null) flatten(value, key, texts)
    else texts.set(key, value)
  }
  return texts
}

const PLACEHOLDER = /\{\{.*?\}\}/g
// Words in angle brackets that nothing closes are plain text.
const TAG = /<(\w+)>(?=.*<\/\1>)|<\/\w+>|<\w+ ?\/>/g
const marks = (text: string, pattern: RegExp) => (text.match(pattern) ?? []).sort().join(' ')

const languages = Object.entries(resources)
const reference: Record<string, object> = resources['zh-Hant']

test('every language registers the namespaces in their order', () => {
  expect(languages.map(([language]) => language)).toEqual(['zh-Hant', 'en', 'ja'])
  for (const [, catalogs] of languages) expect(Object.keys(catalogs)).toEqual([...NAMESPACES])
})

describe.each(languages)('%s', (language, catalogs: Record<string, object>) => {
  test.each(NAMESPACES)('%s', (namespace) => {
    const texts = flatten(catalogs[namespace] ?? {})
    const original = flatten(reference[namespace] ?? {})
    const faults: string[] = []

    // The same keys in the same order, so that catalogs can be read side by side.
    expect([...texts.keys()]).toEqual([...original.keys()])

    for (const [key, text] of texts) {
      const fault = (what: string) => faults.push(`${language} ${namespace}:${key} ${what}`)
      if (typeof text !== 'string' || !text.trim()) {
        fault('has no text')
        continue
      }
      const source = original.get(key) ?? ''
      if (marks(text, PLACEHOLDER) !== marks(source, PLACEHOLDER)) fault('has other placeholders')
      if (marks(text, TAG) !== marks(source, TAG)) fault('has other tags')
      if (!key.endsWith('_one')) continue
      const plural = texts.get(key.replace(/_one$/, '_other'))
      if (plural === undefined) fault('has no plural')
      else if (language !== 'en' && plural !== text) fault('differs from its plural')
    }
    expect(faults).toEqual([])
  })
})
