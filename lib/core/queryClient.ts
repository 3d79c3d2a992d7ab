import { notifyManager, QueryClient, type QueryKey } from '@tanstack/react-query'

// By default a change waits for a timer, and a tapped heart misses the frame of its tap.
notifyManager.setScheduler(queueMicrotask)

export const queryClient = new QueryClient({
  defaultOptions: {
    queries: { staleTime: 30_000, retry: 0 },
    // Offline, a write fails at once. By default it waits, and a bid goes out minutes later.
    mutations: { networkMode: 'always' },
  },
})

/** Has everything under these keys read again: at once what is on the screen, the rest when it shows. */
export const refreshQueries = (...queryKeys: readonly QueryKey[]) =>
  Promise.all(queryKeys.map((queryKey) => queryClient.invalidateQueries({ queryKey })))
