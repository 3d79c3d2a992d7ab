import { BADGE_GLYPH_PATHS, type BadgeGlyph } from '@/lib/profile/badgeGlyphs'

/** The badges with a picture, and the tier that it shows; null if it is used for every tier. */
// prettier-ignore
export const BADGE_ARTWORK_TIERS = {
  posts_1: 1, posts_10: 2, posts_50: 3, posts_200: 4,
  likes_50: 1, likes_500: 2, likes_5k: 3, likes_50k: 4,
  fans_10: 1, fans_100: 2, fans_1k: 3, fans_10k: 4,
  deals_1: 1, deals_10: 2, deals_50: 3, deals_200: 4,
  seller_b: 1, seller_s: 2, seller_g: 3, seller_d: 4,
  coll_5: 1, coll_30: 2, coll_100: 3, coll_500: 4,
  cat_1: 1, cat_10: 2, cat_50: 3, cat_200: 4,
  ten_30: 1, ten_180: 2, ten_365: 3, ten_1095: 4,
  go_1: 1, go_10: 2, go_50: 3,
  auc_1: 1, auc_10: 2, auc_50: 3,
  contest_001_rank_3: 1, contest_001_rank_2: 2, contest_001_rank_1: 3,
  founding_host: null, onboarding: null, early_adopter: null, night_owl: null,
  closed_beta: null,
} as const

export type BadgeArtworkCode = keyof typeof BADGE_ARTWORK_TIERS

const hasArtwork = (code: string): code is BadgeArtworkCode =>
  Object.hasOwn(BADGE_ARTWORK_TIERS, code)

/** The tier of a badge, if it follows from the code alone. */
export const getKnownBadgeTier = (code: string): number | undefined =>
  hasArtwork(code) ? (BADGE_ARTWORK_TIERS[code] ?? undefined) : undefined

/** The picture for a badge of `size` points; null for badges, or tiers, without one. */
export function selectBadgeArtwork(
  code: string | null | undefined,
  tier: number,
  size: number,
  pixelRatio: number,
): { code: BadgeArtworkCode; pixels: 64 | 128 } | null {
  if (!code || !hasArtwork(code)) return null
  const shownTier = BADGE_ARTWORK_TIERS[code]
  if (shownTier !== null && shownTier !== tier) return null
  return { code, pixels: size * pixelRatio <= 64 ? 64 : 128 }
}

/** What members see of a badge, in their language. */
export interface BadgeSummary {
  code: string
  name: string
  description: string | null
  icon: string | null
  tier: number
}

export const TIER_COLOR: Record<number, string | undefined> = {
  1: '#c08a5e',
  2: '#b9c0cc',
  3: '#f0c64a',
  4: '#7ee8e8',
}

const GOLDEN = { color: '#f0c64a', grad: ['#ffd76a', '#c9821f'] } as const

/** Badges with a colour of their own, some of them with a gradient. */
export const SPECIAL: Record<
  string,
  { color: string; grad?: readonly [string, string] } | undefined
> = {
  night_owl: { color: '#9b8bff' },
  onboarding: { color: '#5dcaa5' },
  early_adopter: GOLDEN,
  closed_beta: { color: '#7ee8e8', grad: ['#a3f0f0', '#8b7bf0'] },
  founding_host: GOLDEN,
}

/** The glyph for each icon name in the badge catalog. */
export const GLYPH: Record<string, BadgeGlyph | undefined> = {
  camera: 'camera',
  star: 'star',
  users: 'account-group',
  medal: 'medal',
  businessplan: 'cash-multiple',
  'users-group': 'account-multiple',
  gavel: 'gavel',
  archive: 'archive',
  book: 'book-open-variant',
  'calendar-heart': 'calendar-heart',
  rosette: 'certificate',
  flag: 'flag',
  moon: 'weather-night',
  crown: 'crown',
  box: 'package-variant-closed',
  'arrows-exchange': 'swap-horizontal',
  'shopping-cart': 'cart',
  gift: 'gift',
  'shield-lock': 'shield-lock',
  rocket: 'rocket-launch',
}

/** How to draw a badge that has no matching picture. */
export function badgeVectorSpec(
  code: string | null | undefined,
  icon: string | null | undefined,
  tier = 1,
) {
  const glyph = GLYPH[icon ?? ''] ?? 'seal-variant'
  const special = SPECIAL[code ?? '']
  return {
    glyph,
    glyphPath: BADGE_GLYPH_PATHS[glyph],
    color: special?.color ?? TIER_COLOR[tier] ?? TIER_COLOR[1]!,
    grad: special?.grad,
  }
}

/** The text colours of titles, for a dark background. */
export const TITLE_COLOR: Record<string, string | undefined> = {
  accent: '#a89bf5',
  gold: '#f0c64a',
  cyan: '#7ee8e8',
  coral: '#f0997b',
  mono: '#cfcfda',
}
