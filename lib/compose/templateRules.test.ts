import {
  applyTemplateToForm,
  defaultTemplateName,
  planReorder,
  sameTemplateForm,
  templateFromForm,
  validateTemplateFields,
  validateTemplateName,
  type PostTemplateFields,
  type TemplateFormState,
} from '@/lib/compose/templateRules'

const FORM: TemplateFormState = {
  cats: [],
  scale: null,
  caption: '',
  nsfw: false,
  profileOnly: false,
  shelfSel: [],
}
const TEMPLATE: PostTemplateFields = templateFromForm(FORM)
const CONTEXT = {
  categories: ['a', 'b', 'c'],
  categoriesRemote: 'ok' as const,
  shelves: ['s1', 's2'],
  scales: ['1/6', '1/12'],
}
const apply = (
  form: Partial<TemplateFormState>,
  template: Partial<PostTemplateFields>,
  context: Partial<Parameters<typeof applyTemplateToForm>[2]> = {},
) =>
  applyTemplateToForm(
    { ...FORM, ...form },
    { ...TEMPLATE, ...template },
    { ...CONTEXT, ...context },
  )

test('a template adds to what the form holds and only ever replaces the scale', () => {
  const { form, changed } = apply(
    { cats: ['b', 'a'], scale: '1/6', nsfw: true, shelfSel: ['s2'] },
    { categories: ['a', 'c'], scale: '1/12', profile_only: true, shelf_ids: ['s1', 's2'] },
  )
  expect(changed).toBe(true)
  expect(form).toEqual({
    cats: ['b', 'a', 'c'],
    scale: '1/12',
    caption: '',
    nsfw: true,
    profileOnly: true,
    shelfSel: ['s2', 's1'],
  })
})

test('what no longer exists is left out and counted', () => {
  const gone = { categories: ['a', 'x'], scale: '1/5', shelf_ids: ['s1', 's9'] }
  expect(apply({ scale: '1/6' }, gone)).toMatchObject({
    form: { cats: ['a'], scale: '1/6', shelfSel: ['s1'] },
    droppedCategories: 1,
    unverifiedCategories: 0,
    droppedScale: '1/5',
    droppedShelves: 1,
  })
  // Until the categories are loaded, a missing one may still exist.
  expect(apply({}, gone, { categoriesRemote: 'error' })).toMatchObject({
    droppedCategories: 0,
    unverifiedCategories: 1,
  })
})

test.each([
  ['abc  ', 'def', 'abc\n\ndef', false],
  ['   ', 'def ', 'def', false],
  ['an outline here', ' outline ', 'an outline here', false],
  ['a', '   ', 'a', false],
  ['a'.repeat(1995), 'def', `${'a'.repeat(1995)}\n\ndef`, false],
  ['a'.repeat(1996), 'def', 'a'.repeat(1996), true],
])('caption %#', (caption, outline, expected, captionSkipped) => {
  expect(apply({ caption }, { caption: outline })).toMatchObject({
    form: { caption: expected },
    captionSkipped,
  })
})

test('a template whose parts are all in the form already changes nothing', () => {
  const full = { cats: ['b', 'a'], caption: 'x', nsfw: true, shelfSel: ['s1'] }
  expect(apply(full, templateFromForm({ ...FORM, ...full })).changed).toBe(false)
  expect(sameTemplateForm({ ...FORM, ...full, cats: ['a', 'b'] }, { ...FORM, ...full })).toBe(true)
  expect(sameTemplateForm({ ...FORM, cats: ['a', 'a'] }, { ...FORM, cats: ['a', 'b'] })).toBe(false)
})

test.each([
  [' \u0085 ', 'empty'],
  ['🤖'.repeat(20), null],
  ['🤖'.repeat(21), 'tooLong'],
])('the name %j is %s', (name, problem) => {
  expect(validateTemplateName(name)).toBe(problem)
})

test('the proposed name is unused and short enough', () => {
  const numbered = (n: number) => `Template ${n}`
  const long = 'x'.repeat(25)
  expect(defaultTemplateName(long, [], numbered)).toBe('x'.repeat(20))
  expect(defaultTemplateName(long, ['x'.repeat(20)], numbered)).toBe(`${'x'.repeat(18)} 2`)
  expect(defaultTemplateName(' ', ['Template 1', 'Template 2'], numbered)).toBe('Template 3')
})

test('too many categories are reported before any other problem', () => {
  const categories = Array.from({ length: 31 }, (_, n) => `c${n}`)
  const caption = 'x'.repeat(2001)
  expect(validateTemplateFields({ ...TEMPLATE, categories, caption })).toBe('tooManyCategories')
  expect(validateTemplateFields({ ...TEMPLATE, caption })).toBe('invalid')
  expect(validateTemplateFields(TEMPLATE)).toBeNull()
})

test('moving a template also repairs gaps and duplicates in the order', () => {
  const list = [0, 0, 5].map((sort_order, n) => ({ id: `t${n}`, sort_order }))
  expect(planReorder(list, 0, 'down')).toEqual([
    { id: 't0', sort_order: 1 },
    { id: 't2', sort_order: 2 },
  ])
  expect(planReorder(list, 0, 'up')).toEqual([])
  expect(planReorder(list, 2, 'down')).toEqual([])
})
