import { CabinetFormatError, parseStrictJson, utf8Bytes } from '@/lib/cabinet/format/checks'

/** The parsed value, or the code of the error. */
function read(...args: Parameters<typeof parseStrictJson>) {
  try {
    return parseStrictJson(...args)
  } catch (error) {
    return (error as CabinetFormatError).code
  }
}

const nested = (depth: number) => '['.repeat(depth) + ']'.repeat(depth)

test.each([
  ['a record', ['{}'], {}],
  ['any other value', [' 5 '], 5],
  ['the same name in two records', ['{"a":{"a":1},"b":["a","a"]}'], { a: { a: 1 }, b: ['a', 'a'] }],
  ['names and brackets within texts', ['{"a":"{\\"b\\":[[","b":1}'], { a: '{"b":[[', b: 1 }],
  ['a name given twice', ['{"a":1,"a":2}'], 'invalid_layout'],
  ['a name given twice in two spellings', ['{"a":1,"\\u0061":2}'], 'invalid_layout'],
  ['thirteen levels', [nested(13)], 'invalid_layout'],
  ['as many levels as asked for', [nested(16), 1000, 17], expect.any(Array)],
  ['text that is no JSON', ["{'a':1}"], 'invalid_layout'],
  ['no text', [5], 'invalid_layout'],
  ['text that is too long, before it is read', ['x'.repeat(131_073)], 'capacity_exceeded'],
  ['few characters that take many bytes', [`"${'櫃'.repeat(65_536)}"`], 'capacity_exceeded'],
] as const)('strict JSON parsing: %s', (_name, args, expected) => {
  expect(read(...(args as unknown as Parameters<typeof read>))).toEqual(expected)
})

test('text is measured in UTF-8', () => {
  expect(['', 'a', 'é', '櫃', '😀', '\ud83d', '\ude00a'].map(utf8Bytes)).toEqual([
    0, 1, 2, 3, 4, 3, 4,
  ])
})
