import { onlineManager } from '@tanstack/react-query'
import { render, screen } from '@testing-library/react-native'

import { PostDetail } from '@/components/post/PostDetail'
import { PostEdit } from '@/components/post/PostEdit'
import { QueryWrapper, signIn } from '@/dev/testing/phone'
import { queryClient } from '@/lib/core/queryClient'
import { i18n } from '@/lib/core/texts/i18n'
import type { Member } from '@/supabase/tests/members'

jest.mock('@/lib/core/backend/supabase', () => jest.requireActual('@/dev/testing/phone'))
jest.mock('expo-router', () => ({
  useLocalSearchParams: () => ({ id: 'a-post' }),
  useRouter: () => ({}),
}))

beforeEach(() => {
  signIn({ id: 'me' } as Member)
  onlineManager.setOnline(false)
})
afterEach(() => {
  queryClient.clear()
  onlineManager.setOnline(true)
})

test.each([
  ['The page of a post', PostDetail],
  ['The form to edit a post', PostEdit],
])('%s, not loaded yet, shows an error instead of a spinner while offline', (_, Screen) => {
  render(<Screen />, { wrapper: QueryWrapper })
  expect(screen.getByText(i18n.t('post:loadFailed'))).toBeTruthy()
})
