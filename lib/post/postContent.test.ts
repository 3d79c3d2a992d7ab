import { mergeContent, type PostContent } from '@/lib/post/postContent'

/** Builds a post from its caption and one letter for each photo. A capital is a cropped photo. */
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
  // A change from elsewhere is kept where the form has changed nothing.
  { opened: 'old ab', own: 'old ab', now: 'new bc', merged: 'new bc' },
  { opened: 'old ab', own: 'mine ab', now: 'new ba', merged: 'mine ba' },
  // When both have changed the photos, the changes are merged.
  { opened: 'old ab', own: 'old bax', now: 'old abc', merged: 'old baxc' },
  { opened: 'old ab', own: 'old abx', now: 'old b', merged: 'old bx' },
  { opened: 'old ab', own: 'old a', now: 'old abc', merged: 'old ac' },
  { opened: 'old ab', own: 'old abx', now: 'old Ab', merged: 'old Abx' },
  { opened: 'old ab', own: 'old aB', now: 'old Ab', merged: 'old AB' },
  // What the form itself has sent, perhaps in vain, doesn't count as a change from elsewhere.
  { opened: 'old a', sent: 'old ax', own: 'old a', now: 'new axc', merged: 'new ac' },
  { opened: 'old a', sent: 'mine ax', own: 'old a', now: 'mine ax', merged: 'old a' },
  { opened: 'old a', sent: 'old A', own: 'old ax', now: 'old A', merged: 'old ax' },
  { opened: 'old a', sent: 'mine ax', own: 'mine ax', now: 'old a', merged: 'mine ax' },
])('$own, opened as $opened, while $now is stored', ({ opened, sent, own, now, merged }) => {
  const history = [content(opened), content(sent ?? opened)] as const
  expect(mergeContent(content(own), history, content(now))).toEqual(content(merged))
})
