import { act, renderHook } from '@testing-library/react-native'

import { EMPTY_FORM, type ComposeForm } from '@/lib/compose/composeForm'
import { useShareIntake } from '@/lib/compose/formIntake'
import { queueShareHandoff } from '@/lib/compose/shareHandoff'
import { i18n } from '@/lib/core/texts/i18n'
import { toast } from '@/lib/core/toast'

jest.mock('expo-router', () => ({}))
jest.mock('@/lib/core/backend/supabase', () => ({}))
jest.mock('@/lib/core/toast', () => ({ toast: jest.fn() }))

test('that a photo couldn’t be added is told after the crops, even if more is shared meanwhile', () => {
  const media = {
    picking: false,
    crop: { target: 'file:///other.jpg' as string | null },
    onPicked() {},
  }
  const latestForm = { current: EMPTY_FORM }
  const composeForm = { media, latestForm, change() {} } as unknown as ComposeForm
  const { rerender } = renderHook(() => useShareIntake({ uid: 'me', composeForm, isReady: true }))
  const none = { images: [], videos: [], droppedImages: 0, droppedVideos: 0, unsupported: 0 }
  act(() => void queueShareHandoff('me', { ...none, text: '', failedImages: 1 }))
  act(() => void queueShareHandoff('me', { ...none, text: 'More', failedImages: 0 }))
  expect(toast).not.toHaveBeenCalled()

  media.crop.target = null
  rerender({})
  expect(toast).toHaveBeenCalledWith(i18n.t('compose:incomingShare.partial'), 'info')
})
