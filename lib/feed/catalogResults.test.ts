import { catalogSearchOrFilter } from './catalogResults'

test.each([
  [['abc', 'abc', ''], 'xyz', 'search_text.ilike."%abc%",category.eq."xyz"'],
  [['abc', 'ABC'], null, 'search_text.ilike."%abc%",search_text.ilike."%ABC%"'],
  [['a,b)"c\\'], null, 'search_text.ilike."%a,b)\\"c\\\\%"'],
])('%j and the category %j give %s', (terms, alias, filter) => {
  expect(catalogSearchOrFilter(terms, alias)).toBe(filter)
})
