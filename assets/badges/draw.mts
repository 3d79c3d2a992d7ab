/**
 * Draws the badges' pictures into `ornate/`, in a browser: `node --import tsx assets/badges/draw.mts`.
 * Run it after a change here and commit the pictures with it.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'

import { chromium } from 'playwright-core'

import { findBrowser } from '../../dev/browser.mjs'

type Rank = 'bronze' | 'silver' | 'gold' | 'diamond'
type Code = string

/** From the shaded edge over the shine to the other edge. */
const METALS: Record<Rank, readonly string[]> = {
  bronze: ['#6e3c1b', '#c27a45', '#f7cfa5', '#b56c39', '#6a3818'],
  silver: ['#67707f', '#b9c3d0', '#ffffff', '#9ba7b6', '#5d6675'],
  gold: ['#94600a', '#eeb42c', '#fff2b0', '#dc981a', '#865405'],
  diamond: ['#4a63c9', '#7fe3f0', '#ffffff', '#9fb2ff', '#5a4fc4'],
}
const RANKS = Object.keys(METALS) as Rank[]

/** The enamel, from its lit to its shaded side. */
const ENAMELS = {
  violet: ['#8b74ff', '#3a2a9c'],
  rose: ['#ff6f9a', '#a3134c'],
  blue: ['#4fa5ff', '#14469e'],
  teal: ['#2cc7bb', '#065a60'],
  green: ['#45c77a', '#0b5d38'],
  navy: ['#5572d8', '#1a2463'],
  plum: ['#c06ad6', '#59186f'],
  leaf: ['#9cc94a', '#3c6310'],
  orange: ['#ff9a4d', '#b03d08'],
  wine: ['#e0566b', '#6c1226'],
  royal: ['#7a4fe0', '#2b1169'],
  mint: ['#6fe0b4', '#16775a'],
  night: ['#4c55a8', '#0f1233'],
  coal: ['#565a70', '#171823'],
} as const
type Enamel = keyof typeof ENAMELS

interface Badge {
  rank: Rank
  enamel: Enamel
  /** A glyph of the icon font, or the digit of a place. */
  emblem: string
  /** Leaves around the emblem, for what only a few can win. */
  laurel?: boolean
}

/** The badges of one achievement: the same enamel, and a better metal with each emblem. */
const family = (enamel: Enamel, badges: Record<Code, string>): Record<Code, Badge> =>
  Object.fromEntries(
    Object.entries(badges).map(([code, emblem], tier) => [
      code,
      { rank: RANKS[tier]!, enamel, emblem },
    ]),
  )

const BADGES: Record<Code, Badge> = {
  ...family('violet', {
    posts_1: 'camera',
    posts_10: 'image-multiple',
    posts_50: 'camera-iris',
    posts_200: 'image-filter-hdr',
  }),
  ...family('rose', {
    likes_50: 'heart',
    likes_500: 'heart-multiple',
    likes_5k: 'star',
    likes_50k: 'star-shooting',
  }),
  ...family('blue', {
    fans_10: 'account-multiple',
    fans_100: 'account-group',
    fans_1k: 'account-heart',
    fans_10k: 'account-star',
  }),
  ...family('teal', {
    deals_1: 'handshake',
    deals_10: 'package-variant-closed',
    deals_50: 'truck-fast',
    deals_200: 'earth',
  }),
  ...family('green', {
    seller_b: 'thumb-up',
    seller_s: 'shield-check',
    seller_g: 'shield-star',
    seller_d: 'shield-crown',
  }),
  ...family('navy', {
    coll_5: 'robot',
    coll_30: 'teddy-bear',
    coll_100: 'treasure-chest',
    coll_500: 'bank',
  }),
  ...family('plum', {
    cat_1: 'pencil',
    cat_10: 'book-open-variant',
    cat_50: 'bookshelf',
    cat_200: 'feather',
  }),
  ...family('leaf', {
    ten_30: 'sprout',
    ten_180: 'clover',
    ten_365: 'flower-tulip',
    ten_1095: 'tree',
  }),
  ...family('orange', { go_1: 'bullhorn', go_10: 'cart', go_50: 'sail-boat' }),
  ...family('wine', { auc_1: 'gavel', auc_10: 'fire', auc_50: 'diamond-stone' }),
  contest_001_rank_3: { rank: 'bronze', enamel: 'royal', emblem: '3', laurel: true },
  contest_001_rank_2: { rank: 'silver', enamel: 'royal', emblem: '2', laurel: true },
  contest_001_rank_1: { rank: 'gold', enamel: 'royal', emblem: '1', laurel: true },
  founding_host: { rank: 'gold', enamel: 'coal', emblem: 'flag-variant', laurel: true },
  onboarding: { rank: 'silver', enamel: 'mint', emblem: 'hand-wave' },
  early_adopter: { rank: 'gold', enamel: 'orange', emblem: 'rocket-launch' },
  night_owl: { rank: 'silver', enamel: 'night', emblem: 'owl' },
  closed_beta: { rank: 'diamond', enamel: 'coal', emblem: 'shield-key' },
}

const CENTRE = { x: 128, y: 114 }
const ENAMEL_RADIUS = 76

const polar = (radius: number, turn: number) => {
  const angle = (turn - 0.25) * 2 * Math.PI
  return `${(CENTRE.x + radius * Math.cos(angle)).toFixed(1)} ${(CENTRE.y + radius * Math.sin(angle)).toFixed(1)}`
}
const range = (count: number) => Array.from({ length: count }, (_, index) => index)

/** A closed line that runs out and in `points` times. */
const star = (points: number, outer: number, inner: number) =>
  `M${range(points * 2)
    .map((step) => polar(step % 2 ? inner : outer, step / points / 2))
    .join('L')}Z`

/** A closed line of `lobes` round petals. */
const petals = (lobes: number, radius: number) => {
  const lobe = (radius * Math.PI) / lobes
  return `M${polar(radius, 0)}${range(lobes)
    .map((step) => `A${lobe} ${lobe} 0 0 1 ${polar(radius, (step + 1) / lobes)}`)
    .join('')}Z`
}

const disc = (radius: number) =>
  `M${polar(radius, 0)}A${radius} ${radius} 0 1 1 ${polar(radius, 0.5)}A${radius} ${radius} 0 1 1 ${polar(radius, 0)}Z`

/** The higher the rank, the richer the outline: a coin, petals, rays, a cut stone. */
const RIMS: Record<Rank, string> = {
  bronze: disc(98),
  silver: petals(16, 94),
  gold: star(24, 110, 95),
  diamond: star(8, 112, 100),
}

const gradient = (id: string, colors: readonly string[], direction = 'x2="1" y2="1"') =>
  `<linearGradient id="${id}" x1="0" y1="0" ${direction}>${colors
    .map((color, index) => `<stop offset="${index / (colors.length - 1)}" stop-color="${color}"/>`)
    .join('')}</linearGradient>`

/** Two tails below the medal; from silver on they are striped. */
function ribbon(rank: Rank) {
  const tail = (side: 1 | -1) => {
    const at = (x: number, y: number) => `${128 + side * x} ${y}`
    const stripe = (from: number, to: number) =>
      `M${at(from, 150)}L${at(from + 22, 246)}L${at(to + 22, 246)}L${at(to, 150)}Z`
    const cut = `M${at(6, 150)}L${at(28, 250)}L${at(48, 230)}L${at(76, 238)}L${at(56, 150)}Z`
    return `<clipPath id="tail${side}"><path d="${cut}"/></clipPath>
      <g clip-path="url(#tail${side})">
        <path d="${cut}" fill="url(#cloth)"/>
        ${rank === 'bronze' ? '' : `<path d="${stripe(24, 38)}" fill="url(#metal)"/>`}
        <path d="${cut}" fill="none" stroke="#000" stroke-opacity=".3" stroke-width="4"/>
      </g>`
  }
  return tail(-1) + tail(1)
}

/** Stones that a diamond badge has on its rim. */
const gems = () =>
  range(8)
    .map((step) => {
      const [x, y] = polar(95, step / 8).split(' ')
      return `<path d="M${x} ${y}m0 -9l8 9l-8 9l-8 -9z" fill="#fff" stroke="#4b55c0" stroke-width="2.5"/>
        <path d="M${x} ${y}m0 -9l8 9h-16z" fill="#9ff3f7"/>`
    })
    .join('')

function laurel() {
  const leaves = range(7).flatMap((step) =>
    ([1, -1] as const).map((side) => {
      const turn = 0.5 + side * (0.055 + step * 0.047)
      const [x, y] = polar(60, turn).split(' ')
      const angle = turn * 360 + (side === 1 ? 28 : 152)
      return `<ellipse cx="${x}" cy="${y}" rx="11" ry="4.6" transform="rotate(${angle} ${x} ${y})"/>`
    }),
  )
  return `<g fill="url(#relief)">${leaves.join('')}</g>`
}

const { resolve } = createRequire(import.meta.url)
const icons = '@expo/vector-icons/build/vendor/react-native-vector-icons'
const glyphs = JSON.parse(
  readFileSync(resolve(`${icons}/glyphmaps/MaterialCommunityIcons.json`), 'utf8'),
) as Record<string, number>

function emblem({ emblem: name, laurel: isSmall }: Badge) {
  const isDigit = /^\d$/.test(name)
  const size = isDigit ? 92 : isSmall ? 80 : 114
  const letter = isDigit ? name : `&#${glyphs[name]};`
  const middle = CENTRE.y + size * (isDigit ? 0.35 : 0.375)
  const text = (fill: string, down: number, more = '') =>
    `<text x="${CENTRE.x}" y="${middle + down}" text-anchor="middle" font-size="${size}"
      font-family="${isDigit ? 'Digits' : 'Icons'}" fill="${fill}" ${more}>${letter}</text>`
  return text('#000', 4, 'fill-opacity=".38"') + text('url(#relief)', 0)
}

function drawBadge(badge: Badge) {
  const metal = METALS[badge.rank]
  const [lit, shaded] = ENAMELS[badge.enamel]
  const rays = range(24)
    .map((step) => `M${CENTRE.x} ${CENTRE.y}L${polar(80, step / 24)}L${polar(80, (step + 0.5) / 24)}Z`)
    .join('')
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 256 256">
    <defs>
      ${gradient('metal', metal)}
      ${gradient('bevel', [...metal].reverse())}
      ${gradient('relief', [metal[2]!, '#ffffff', metal[2]!, metal[1]!], 'x2="0" y2="1"')}
      ${gradient('cloth', [shaded, lit, shaded], 'x2="0" y2="1"')}
      <radialGradient id="enamel" cx=".36" cy=".26" r=".85">
        <stop offset="0" stop-color="${lit}"/><stop offset="1" stop-color="${shaded}"/>
      </radialGradient>
      <clipPath id="face"><path d="${disc(ENAMEL_RADIUS)}"/></clipPath>
    </defs>
    ${ribbon(badge.rank)}
    <path d="${RIMS[badge.rank]}" fill="url(#metal)" stroke="${metal[0]}" stroke-width="4" stroke-linejoin="round"/>
    <path d="${disc(88)}" fill="url(#bevel)"/>
    ${badge.rank === 'diamond' ? gems() : ''}
    <path d="${disc(ENAMEL_RADIUS + 3)}" fill="${metal[0]}"/>
    <g clip-path="url(#face)">
      <path d="${disc(ENAMEL_RADIUS)}" fill="url(#enamel)"/>
      <path d="${rays}" fill="#fff" fill-opacity=".07"/>
      ${badge.laurel ? laurel() : ''}
      ${emblem(badge)}
      <ellipse cx="${CENTRE.x - 14}" cy="${CENTRE.y - 66}" rx="84" ry="44" fill="#fff" fill-opacity=".16"/>
    </g>
  </svg>`
}

const fontFace = (name: string, path: string) =>
  `@font-face { font-family: ${name}; src: url(data:font/ttf;base64,${readFileSync(path, 'base64')}) }`

const browser = await chromium.launch({ executablePath: findBrowser() || undefined })
const page = await browser.newPage()
await page.setContent(`<style>
  ${fontFace('Icons', resolve(`${icons}/Fonts/MaterialCommunityIcons.ttf`))}
  ${fontFace('Digits', join(import.meta.dirname, '../fonts/SpaceGrotesk_700Bold.ttf'))}
  body { margin: 0 } svg { display: block }
</style><div></div>`)
const folder = join(import.meta.dirname, 'ornate')

for (const [code, badge] of Object.entries(BADGES)) {
  for (const size of [64, 128]) {
    await page.setViewportSize({ width: size, height: size })
    await page.evaluate(async (svg) => {
      document.querySelector('div')!.innerHTML = svg
      await document.fonts.ready
    }, drawBadge(badge))
    const png = await page.screenshot({ omitBackground: true })
    const webp = await page.evaluate(async (source) => {
      const picture = new Image()
      picture.src = source
      await picture.decode()
      const canvas = document.createElement('canvas')
      canvas.width = picture.width
      canvas.height = picture.height
      canvas.getContext('2d')!.drawImage(picture, 0, 0)
      return canvas.toDataURL('image/webp', 0.92).split(',')[1]!
    }, `data:image/png;base64,${png.toString('base64')}`)
    writeFileSync(join(folder, `${code}-${size}.webp`), Buffer.from(webp, 'base64'))
  }
}
await browser.close()
