import { useQuery } from '@tanstack/react-query'

import { renewAt, signedUrls } from '@/lib/core/images/imageAddresses'

/** Signed URLs expire after an hour. */
const FRESH_MS = 50 * 60_000

let batch: { paths: string[]; addresses: Promise<Map<string, string>> } | null = null

/** Returns a photo's signed URL. Photos that render together are signed in one request. */
async function addressOf(path: string): Promise<string> {
  batch ??= {
    paths: [],
    addresses: new Promise((resolve, reject) =>
      setTimeout(() => {
        const { paths } = batch!
        batch = null
        signedUrls('chat-images', paths).then(resolve, reject)
      }),
    ),
  }
  batch.paths.push(path)
  const address = (await batch.addresses).get(path)
  if (!address) throw new Error('The photo has no address')
  return address
}

/** A chat's photo as an image source with a signed URL. */
export function useChatPhoto(path: string) {
  const { data, isError, refetch } = useQuery({
    queryKey: ['chat-img-url', path],
    queryFn: () => addressOf(path),
    staleTime: FRESH_MS,
    gcTime: 60 * 60_000,
    refetchInterval: renewAt(FRESH_MS),
    retry: 1,
  })
  return {
    // Cached under its path, the photo isn't downloaded again when its URL is renewed.
    source: data ? { uri: data, cacheKey: path } : null,
    isFailed: isError && !data,
    retry: () => void refetch(),
  }
}
