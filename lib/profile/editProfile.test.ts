import { changedFields } from '@/lib/profile/editProfile'

const stored = {
  avatar_url: null,
  display_name: 'Mika',
  bio: 'Nendoroids.',
  city: null,
  main_categories: ['nendoroid'],
}

test('only what the member changed is sent', () => {
  expect(changedFields({}, stored)).toEqual({})
  expect(changedFields({ display_name: ' Mika ', city: '  ' }, stored)).toEqual({})
  expect(
    changedFields({ bio: ' ', city: '台北市', main_categories: ['nendoroid', 'other'] }, stored),
  ).toEqual({ bio: null, city: '台北市', main_categories: ['nendoroid', 'other'] })
})
