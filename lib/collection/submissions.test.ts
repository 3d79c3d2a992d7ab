import {
  canSubmit,
  EMPTY_SUBMISSION,
  existingCategory,
  submissionRow,
} from '@/lib/collection/submissions'

test.each([
  [
    { category: 'figma', name: ' Robot ', note: ' ' },
    { category: 'figma', name: 'Robot' },
  ],
  [
    { category: 'suggest', suggestion: ' 軟膠 ' },
    { category: 'other', name: '建議新增：軟膠', note: '【建議新分類】軟膠' },
  ],
  [
    { category: 'suggest', suggestion: '軟膠', name: 'Robot', note: 'soft' },
    { category: 'other', name: 'Robot', note: '【建議新分類】軟膠\nsoft' },
  ],
])('the form %j becomes the row %j', (fields, row) => {
  expect(submissionRow({ ...EMPTY_SUBMISSION, ...fields })).toEqual({
    brand: null,
    series: null,
    character_name: null,
    scale: null,
    note: null,
    status: 'pending',
    ...row,
  })
})

test.each([
  [{ name: 'Robot' }, false],
  [{ category: 'figma', name: ' ' }, false],
  [{ category: 'figma', name: 'Robot' }, true],
  [{ category: 'suggest', name: 'Robot', suggestion: ' ' }, false],
  [{ category: 'suggest', suggestion: '軟膠' }, true],
])('%j can be sent: %j', (fields, isReady) => {
  expect(canSubmit({ ...EMPTY_SUBMISSION, ...fields })).toBe(isReady)
})

test('a suggested category that exists under another name is recognised', () => {
  expect(existingCategory(' 粘土人 ')).toBe('nendoroid')
  expect(existingCategory('')).toBeNull()
})
