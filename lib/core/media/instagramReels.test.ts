import {
  buildInstagramReelDocument,
  instagramReelFrameUrl,
  isInstagramExternalUrl,
  parseInstagramReel,
  readInstagramEmbedEvent,
} from '@/lib/core/media/instagramReels'

const REEL = { shortcode: 'C1_-x', url: 'https://www.instagram.com/reel/C1_-x/' }

test.each([
  'https://www.instagram.com/reel/C1_-x/',
  ' HTTPS://instagram.com/reel/C1_-x?utm=1#top ',
  'http://instagram.com:80/reel/C1_-x/',
  'https://www.INSTAGRAM.com/reel/C1_-x',
])('%s is a reel', (text) => {
  expect(parseInstagramReel(text)).toEqual(REEL)
})

test.each([
  'www.instagram.com/reel/C1_-x/',
  'https://m.instagram.com/reel/C1_-x/',
  'https://instagram.com.example/reel/C1_-x/',
  'https://instagram.com@example.com/reel/C1_-x/',
  'https://me@instagram.com/reel/C1_-x/',
  'https://@instagram.com/reel/C1_-x/',
  'https://instagram.com:8443/reel/C1_-x/',
  'https://instagram.com/reels/C1_-x/',
  'https://instagram.com/someone/reel/C1_-x/',
  'https://instagram.com/reel/C1_-x//',
  'https://instagram.com/p/../reel/C1_-x/',
  'https://instagram.com/%72eel/C1_-x/',
  'https://instagram.com/reel/C1%5F-x/',
  'https://instagram.com\\reel\\C1_-x/',
  'https://instagram.com/reel/\tC1_-x/',
  'https:///instagram.com/reel/C1_-x/',
  'https:/instagram.com/reel/C1_-x/',
  'https://instagram.com',
  `https://instagram.com/reel/${'a'.repeat(65)}`,
])('%s is no reel', (text) => {
  expect(parseInstagramReel(text)).toBeNull()
})

test('the longest shortcode', () => {
  const shortcode = 'a'.repeat(64)
  expect(parseInstagramReel(`https://instagram.com/reel/${shortcode}`)?.shortcode).toBe(shortcode)
})

test.each([
  ['https://www.instagram.com/someone/?hl=en#x', true],
  ['https://instagram.com', true],
  ['http://www.instagram.com/someone/', false],
  ['https://help.instagram.com/', false],
  ['https://instagram.com:444/', false],
  ['https://x@instagram.com/', false],
  ['https://instagram.com\\@example.com/', false],
  ['intent://instagram.com/', false],
  ['', false],
])('%s may be opened outside: %s', (url, allowed) => {
  expect(isInstagramExternalUrl(url)).toBe(allowed)
})

test("only messages of the page's own channel and kinds are read", () => {
  const read = (message: unknown) => readInstagramEmbedEvent(message, 'ig-1')
  expect(read({ channel: 'ig-1', type: 'embed-frame' })).toBe('embed-frame')
  for (const message of [
    { channel: 'ig-2', type: 'embed-frame' },
    { channel: 'ig-1', type: 'timeout' },
    { channel: 'ig-1' },
    'embed-frame',
    null,
  ])
    expect(read(message)).toBeNull()
})

test('values that could inject code into the page are refused', () => {
  expect(instagramReelFrameUrl(REEL)).toBe('https://www.instagram.com/reel/C1_-x/embed/')
  expect(buildInstagramReelDocument(REEL, 'ig-1')).toContain(
    `data-instgrm-permalink="${REEL.url}" data-instgrm-version="14"`,
  )
  for (const [reel, channel] of [
    [REEL, 'ig_1'],
    [REEL, ''],
    [REEL, 'a'.repeat(101)],
    [REEL, "';alert(1)//"],
    [{ ...REEL, shortcode: 'other' }, 'ig-1'],
    [{ ...REEL, url: 'https://example.com/"><script>' }, 'ig-1'],
  ] as const)
    expect(() => buildInstagramReelDocument(reel, channel)).toThrow('Invalid Instagram embed input')
})
