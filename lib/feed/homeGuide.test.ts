/*
 * Renders the home guide hook away from the top and then near it, for a reader without a
 * checklist.
 */
import { renderHook, waitFor } from '@testing-library/react-native'

import { useSessionStore } from '@/lib/core/session/session'
import { useGuideStore } from '@/lib/feed/discoveryGuide'
import { useHomeGuide } from '@/lib/feed/homeGuide'

// The real hook needs a navigation context, which is not rendered here.
jest.mock('expo-router', () => ({ useFocusEffect: () => {} }))
jest.mock('@/lib/feed/gettingStarted', () => ({ useGettingStartedVisibility: () => 'none' }))

test('a card that waits for the return to the top comes before the hint on a post', async () => {
  useSessionStore.setState({ loading: false })
  const guide = renderHook((isNearTop: boolean) => useHomeGuide(false, isNearTop), {
    initialProps: false,
  })
  await waitFor(() => expect(useGuideStore.getState().status).toBe('ready'))
  // Away from the top, the slot keeps its value from the first render, even when a card has become
  // due since.
  expect(guide.result.current).toMatchObject({ slot: null, showChipHint: false })
  guide.rerender(true)
  expect(guide.result.current).toMatchObject({ slot: 'discovery', showChipHint: false })
})
