import { onlineManager } from '@tanstack/react-query'

import { queryClient } from '@/lib/core/queryClient'
import { useSessionStore } from '@/lib/core/session/session'
import { prefetchOpeningFeed } from '@/lib/feed/feedPaging'

test('a start without a network leaves no unhandled rejection', async () => {
  const fetch = jest.fn().mockRejectedValue(new TypeError('Network request failed'))
  globalThis.fetch = fetch
  onlineManager.setOnline(false)
  useSessionStore.setState({ loading: true })

  void prefetchOpeningFeed('a-member')
  // Jest fails this test if a rejection is unhandled until then.
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(fetch).toHaveBeenCalled()
  queryClient.clear()
})
