import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native'

import { Compose } from '@/components/compose/Compose'
import { QueryWrapper, signIn } from '@/dev/testing/phone'
import { queueShareHandoff } from '@/lib/compose/shareHandoff'
import { persistDraftImage } from '@/lib/core/forms/draftImages'
import { queryClient } from '@/lib/core/queryClient'
import { i18n } from '@/lib/core/texts/i18n'
import type { Member } from '@/supabase/tests/members'

jest.mock('@/lib/core/backend/supabase', () => ({}))
jest.mock('@/lib/core/forms/draftImages')
jest.mock('@/lib/core/session/authOperation', () => ({ useAuthOperation: () => () => null }))
jest.mock('expo-router', () => ({
  useFocusEffect: (run: () => void) => jest.requireActual('react').useEffect(run, [run]),
  useIsFocused: () => true,
  useLocalSearchParams: () => ({}),
  useNavigation: () => ({}),
  useRouter: () => ({ canGoBack: () => true, back() {} }),
}))

afterAll(() => queryClient.clear())

test('photos can’t be cropped or published while they are copied into the draft', async () => {
  signIn({ id: 'me' } as Member)
  const image = { uri: 'file:///shared.jpg', width: 800, height: 600, assetId: 'content://1' }
  const none = { droppedImages: 0, droppedVideos: 0, failedImages: 0, unsupported: 0 }
  queueShareHandoff('me', { images: [image], videos: [], text: '', ...none })
  let finish = (_: string) => {}
  jest.mocked(persistDraftImage).mockReturnValue(new Promise((copied) => (finish = copied)))
  render(<Compose />, { wrapper: QueryWrapper })
  const press = async (label: string) => fireEvent.press(await screen.findByText(label))
  await press(i18n.t('compose:crop.useOriginal'))

  const buttons = () =>
    [i18n.t('compose:images.crop'), i18n.t('compose:publish.button')].map((name) =>
      screen.getByRole('button', { name }),
    )
  buttons().forEach((button) => expect(button).toBeEnabled())
  await press(i18n.t('compose:draft.save'))
  await waitFor(() => buttons().forEach((button) => expect(button).toBeDisabled()))
  await act(async () => finish('file:///copy.jpg'))
  await waitFor(() => buttons().forEach((button) => expect(button).toBeEnabled()))
})
