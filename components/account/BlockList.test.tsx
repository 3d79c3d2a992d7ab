import { onlineManager } from '@tanstack/react-query'
import { render, screen } from '@testing-library/react-native'

import { BlockList } from '@/components/account/BlockList'
import { QueryWrapper, signIn } from '@/dev/testing/phone'
import { queryClient } from '@/lib/core/queryClient'
import { i18n } from '@/lib/core/texts/i18n'
import type { Member } from '@/supabase/tests/members'

jest.mock('@/lib/core/backend/supabase', () => jest.requireActual('@/dev/testing/phone'))
jest.mock('expo-router', () => ({}))

afterAll(() => {
  queryClient.clear()
  onlineManager.setOnline(true)
})

test('offline, the list offers a retry instead of claiming that nobody is blocked', () => {
  signIn({ id: 'me' } as Member)
  onlineManager.setOnline(false)
  render(<BlockList />, { wrapper: QueryWrapper })
  expect(screen.getByText(i18n.t('common:action.retry'))).toBeTruthy()
  expect(screen.queryByText(i18n.t('settings:blocks.empty'))).toBeNull()
})
