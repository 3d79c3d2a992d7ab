/*
 * Tests the strict JSON parser and the UTF-8 byte count on which its size limit rests. Refusals
 * are compared by error code, so a case also fails if the text is refused for the wrong reason.
 */
import { CabinetFormatError, parseStrictJson, utf8Bytes } from '@/lib/cabinet/format/checks'

/** The parsed value, or the code of the error. */
function read(...args: Parameters<typeof parseStrictJson>) {
  try {
    return parseStrictJson(...args)
  } catch (error) {
    return (error as CabinetFormatError).code
  }
}

/**
 * For example, `nested(2)` is `[[]]`, which has two levels.
 */
const nested = (depth: number) => '['.repeat(depth) + ']'.repeat(depth)

// The long text is one character over the limit and isn't JSON, so its code shows that size is
// checked before syntax. The last case has only 65,538 characters, but 196,610 bytes.
test.each([
  ['an object', ['{}'], {}],
  ['any other value', [' 5 '], 5],
  ['the same key in two objects', ['{"a":{"a":1},"b":["a","a"]}'], { a: { a: 1 }, b: ['a', 'a'] }],
  ['keys and brackets within strings', ['{"a":"{\\"b\\":[[","b":1}'], { a: '{"b":[[', b: 1 }],
  ['a duplicate key', ['{"a":1,"a":2}'], 'invalid_layout'],
  ['a duplicate key, once with an escape sequence', ['{"a":1,"\\u0061":2}'], 'invalid_layout'],
  ['thirteen levels', [nested(13)], 'invalid_layout'],
  ['more levels with a higher limit', [nested(16), 1000, 17], expect.any(Array)],
  ['invalid JSON', ["{'a':1}"], 'invalid_layout'],
  ['a value that isn’t text', [5], 'invalid_layout'],
  ['text that is too long, valid or not', ['x'.repeat(131_073)], 'capacity_exceeded'],
  ['text with too many bytes', [`"${'櫃'.repeat(65_536)}"`], 'capacity_exceeded'],
] as const)('strict JSON parsing: %s', (_name, args, expected) => {
  expect(read(...(args as unknown as Parameters<typeof read>))).toEqual(expected)
})

test('text is measured in UTF-8', () => {
  // The last text is a lone surrogate and a letter: 3 + 1 bytes.
  expect(['', 'a', 'é', '櫃', '😀', '\ud83d', '\ude00a'].map(utf8Bytes)).toEqual([
    0, 1, 2, 3, 4, 3, 4,
  ])
})
