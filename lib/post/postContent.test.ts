import { mergeContent, type PostContent } from '@/lib/post/postContent'

/** A post by its text and the letters of its photos; capitals are cropped. */
function content(short: string) {
  const [p_caption, photos = ''] = short.split(' ')
  const p_images = [...photos].map((letter) => ({
    path: letter.toLowerCase(),
    width: 4,
    height: 3,
    crop: /[A-Z]/.test(letter) ? { x: 0, y: 0, w: 0.5, h: 0.5 } : null,
  }))
  return { p_caption, p_images } as PostContent
}

test.each([
  // What changed elsewhere stays, where the form left it alone.
  { opened: 'old ab', own: 'old ab', now: 'new bc', merged: 'new bc' },
  { opened: 'old ab', own: 'mine ab', now: 'new ba', merged: 'mine ba' },
  // Photos that both changed come together.
  { opened: 'old ab', own: 'old bax', now: 'old abc', merged: 'old baxc' },
  { opened: 'old ab', own: 'old abx', now: 'old b', merged: 'old bx' },
  { opened: 'old ab', own: 'old a', now: 'old abc', merged: 'old ac' },
  { opened: 'old ab', own: 'old abx', now: 'old Ab', merged: 'old Abx' },
  { opened: 'old ab', own: 'old aB', now: 'old Ab', merged: 'old AB' },
  // What the form sent itself, perhaps in vain, is no news; what came beside it is.
  { opened: 'old a', sent: 'old ax', own: 'old a', now: 'new axc', merged: 'new ac' },
  { opened: 'old a', sent: 'mine ax', own: 'old a', now: 'mine ax', merged: 'old a' },
  { opened: 'old a', sent: 'old A', own: 'old ax', now: 'old A', merged: 'old ax' },
  { opened: 'old a', sent: 'mine ax', own: 'mine ax', now: 'old a', merged: 'mine ax' },
])('$own, opened as $opened, where $now stands', ({ opened, sent, own, now, merged }) => {
  const said = [content(opened), content(sent ?? opened)] as const
  expect(mergeContent(content(own), said, content(now))).toEqual(content(merged))
})
