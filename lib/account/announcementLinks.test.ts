import { announcementLink } from '@/lib/account/announcementLinks'
import { WEB_BASE_URL } from '@/lib/core/addresses'

const ID = '0B9f2c44-1111-4222-8333-abcdefabcdef'
const SITE = WEB_BASE_URL

test.each([
  [`/post/${ID}`, `/post/${ID}`],
  [`/post/${ID}/`, `/post/${ID}`],
  [`/post/${ID}#`, `/post/${ID}`],
  [`/browse/${ID}?ref=mail`, `/post/${ID}?ref=mail`],
  [`/browse/user/${ID}`, `/user/${ID}`],
  [`/contests/${ID}/my-votes`, `/contests/${ID}/my-votes`],
  ['/browse', '/(tabs)'],
  ['/discover?id=1', '/(tabs)/discover?id=1'],
  ['/discover?', '/(tabs)/discover?'],
  ['/profile/settings', '/profile/settings'],
])('%s of the web site opens in the app', (path, href) => {
  expect(announcementLink('url', SITE + path)).toEqual({ kind: 'internal', href })
  const shouted = SITE.toUpperCase() + path
  expect(announcementLink('url', shouted)).toEqual({ kind: 'internal', href })
})

test.each([
  `${SITE}/post/${ID}?id=1`,
  `${SITE}/post/${ID}?%49d=1`,
  `${SITE}/discover?Access_Token=x`,
  `${SITE}/discover?a=1&+code=2&token=3`,
  `${SITE}/discover?a=%`,
  `${SITE}/discover?a=%0A`,
  `${SITE}/post/${ID}#top`,
  `${SITE}//post/${ID}`,
  `${SITE}/`,
  SITE,
  `${SITE}/Discover`,
  `${SITE}/post/latest`,
  `${SITE}/post/${ID}/..`,
  `${SITE}:8443/discover`,
  `${SITE.replace('//', '//me@')}/discover`,
  `${SITE}.evil.example/discover`,
  `${SITE.replace('https', 'http')}/discover`,
  `${SITE}/discover?a=\\`,
  `${SITE}/discover?a= b`,
])('%s opens outside the app', (url) => {
  expect(announcementLink('url', url)).toEqual({ kind: 'external', url })
})

test.each([
  ['url', 'mailto:us@example.com'],
  ['url', '/discover'],
  ['url', 'javascript:alert(1)'],
  ['post', ''],
  ['post', null],
  ['contest', ID],
  ['constructor', ID],
  [null, `${SITE}/discover`],
])('a link of the type %s to %s leads nowhere', (type, value) => {
  expect(announcementLink(type, value)).toBeNull()
})

test('a link to a record opens its screen', () => {
  expect(announcementLink('group_order', ID)).toEqual({
    kind: 'internal',
    href: { pathname: '/group-orders/[id]', params: { id: ID } },
  })
})
