import { selectBadgeArtwork, type BadgeArtworkCode } from '@/lib/profile/badges'

/** The pictures of 64 and of 128 pixels; `assets/badges/draw.mts` draws them. */
const PICTURES: Record<BadgeArtworkCode, readonly [small: number, large: number]> = {
  posts_1: [
    require('@/assets/badges/ornate/posts_1-64.webp'),
    require('@/assets/badges/ornate/posts_1-128.webp'),
  ],
  posts_10: [
    require('@/assets/badges/ornate/posts_10-64.webp'),
    require('@/assets/badges/ornate/posts_10-128.webp'),
  ],
  posts_50: [
    require('@/assets/badges/ornate/posts_50-64.webp'),
    require('@/assets/badges/ornate/posts_50-128.webp'),
  ],
  posts_200: [
    require('@/assets/badges/ornate/posts_200-64.webp'),
    require('@/assets/badges/ornate/posts_200-128.webp'),
  ],
  likes_50: [
    require('@/assets/badges/ornate/likes_50-64.webp'),
    require('@/assets/badges/ornate/likes_50-128.webp'),
  ],
  likes_500: [
    require('@/assets/badges/ornate/likes_500-64.webp'),
    require('@/assets/badges/ornate/likes_500-128.webp'),
  ],
  likes_5k: [
    require('@/assets/badges/ornate/likes_5k-64.webp'),
    require('@/assets/badges/ornate/likes_5k-128.webp'),
  ],
  likes_50k: [
    require('@/assets/badges/ornate/likes_50k-64.webp'),
    require('@/assets/badges/ornate/likes_50k-128.webp'),
  ],
  fans_10: [
    require('@/assets/badges/ornate/fans_10-64.webp'),
    require('@/assets/badges/ornate/fans_10-128.webp'),
  ],
  fans_100: [
    require('@/assets/badges/ornate/fans_100-64.webp'),
    require('@/assets/badges/ornate/fans_100-128.webp'),
  ],
  fans_1k: [
    require('@/assets/badges/ornate/fans_1k-64.webp'),
    require('@/assets/badges/ornate/fans_1k-128.webp'),
  ],
  fans_10k: [
    require('@/assets/badges/ornate/fans_10k-64.webp'),
    require('@/assets/badges/ornate/fans_10k-128.webp'),
  ],
  deals_1: [
    require('@/assets/badges/ornate/deals_1-64.webp'),
    require('@/assets/badges/ornate/deals_1-128.webp'),
  ],
  deals_10: [
    require('@/assets/badges/ornate/deals_10-64.webp'),
    require('@/assets/badges/ornate/deals_10-128.webp'),
  ],
  deals_50: [
    require('@/assets/badges/ornate/deals_50-64.webp'),
    require('@/assets/badges/ornate/deals_50-128.webp'),
  ],
  deals_200: [
    require('@/assets/badges/ornate/deals_200-64.webp'),
    require('@/assets/badges/ornate/deals_200-128.webp'),
  ],
  seller_b: [
    require('@/assets/badges/ornate/seller_b-64.webp'),
    require('@/assets/badges/ornate/seller_b-128.webp'),
  ],
  seller_s: [
    require('@/assets/badges/ornate/seller_s-64.webp'),
    require('@/assets/badges/ornate/seller_s-128.webp'),
  ],
  seller_g: [
    require('@/assets/badges/ornate/seller_g-64.webp'),
    require('@/assets/badges/ornate/seller_g-128.webp'),
  ],
  seller_d: [
    require('@/assets/badges/ornate/seller_d-64.webp'),
    require('@/assets/badges/ornate/seller_d-128.webp'),
  ],
  coll_5: [
    require('@/assets/badges/ornate/coll_5-64.webp'),
    require('@/assets/badges/ornate/coll_5-128.webp'),
  ],
  coll_30: [
    require('@/assets/badges/ornate/coll_30-64.webp'),
    require('@/assets/badges/ornate/coll_30-128.webp'),
  ],
  coll_100: [
    require('@/assets/badges/ornate/coll_100-64.webp'),
    require('@/assets/badges/ornate/coll_100-128.webp'),
  ],
  coll_500: [
    require('@/assets/badges/ornate/coll_500-64.webp'),
    require('@/assets/badges/ornate/coll_500-128.webp'),
  ],
  cat_1: [
    require('@/assets/badges/ornate/cat_1-64.webp'),
    require('@/assets/badges/ornate/cat_1-128.webp'),
  ],
  cat_10: [
    require('@/assets/badges/ornate/cat_10-64.webp'),
    require('@/assets/badges/ornate/cat_10-128.webp'),
  ],
  cat_50: [
    require('@/assets/badges/ornate/cat_50-64.webp'),
    require('@/assets/badges/ornate/cat_50-128.webp'),
  ],
  cat_200: [
    require('@/assets/badges/ornate/cat_200-64.webp'),
    require('@/assets/badges/ornate/cat_200-128.webp'),
  ],
  ten_30: [
    require('@/assets/badges/ornate/ten_30-64.webp'),
    require('@/assets/badges/ornate/ten_30-128.webp'),
  ],
  ten_180: [
    require('@/assets/badges/ornate/ten_180-64.webp'),
    require('@/assets/badges/ornate/ten_180-128.webp'),
  ],
  ten_365: [
    require('@/assets/badges/ornate/ten_365-64.webp'),
    require('@/assets/badges/ornate/ten_365-128.webp'),
  ],
  ten_1095: [
    require('@/assets/badges/ornate/ten_1095-64.webp'),
    require('@/assets/badges/ornate/ten_1095-128.webp'),
  ],
  go_1: [
    require('@/assets/badges/ornate/go_1-64.webp'),
    require('@/assets/badges/ornate/go_1-128.webp'),
  ],
  go_10: [
    require('@/assets/badges/ornate/go_10-64.webp'),
    require('@/assets/badges/ornate/go_10-128.webp'),
  ],
  go_50: [
    require('@/assets/badges/ornate/go_50-64.webp'),
    require('@/assets/badges/ornate/go_50-128.webp'),
  ],
  auc_1: [
    require('@/assets/badges/ornate/auc_1-64.webp'),
    require('@/assets/badges/ornate/auc_1-128.webp'),
  ],
  auc_10: [
    require('@/assets/badges/ornate/auc_10-64.webp'),
    require('@/assets/badges/ornate/auc_10-128.webp'),
  ],
  auc_50: [
    require('@/assets/badges/ornate/auc_50-64.webp'),
    require('@/assets/badges/ornate/auc_50-128.webp'),
  ],
  contest_001_rank_3: [
    require('@/assets/badges/ornate/contest_001_rank_3-64.webp'),
    require('@/assets/badges/ornate/contest_001_rank_3-128.webp'),
  ],
  contest_001_rank_2: [
    require('@/assets/badges/ornate/contest_001_rank_2-64.webp'),
    require('@/assets/badges/ornate/contest_001_rank_2-128.webp'),
  ],
  contest_001_rank_1: [
    require('@/assets/badges/ornate/contest_001_rank_1-64.webp'),
    require('@/assets/badges/ornate/contest_001_rank_1-128.webp'),
  ],
  founding_host: [
    require('@/assets/badges/ornate/founding_host-64.webp'),
    require('@/assets/badges/ornate/founding_host-128.webp'),
  ],
  onboarding: [
    require('@/assets/badges/ornate/onboarding-64.webp'),
    require('@/assets/badges/ornate/onboarding-128.webp'),
  ],
  early_adopter: [
    require('@/assets/badges/ornate/early_adopter-64.webp'),
    require('@/assets/badges/ornate/early_adopter-128.webp'),
  ],
  night_owl: [
    require('@/assets/badges/ornate/night_owl-64.webp'),
    require('@/assets/badges/ornate/night_owl-128.webp'),
  ],
  closed_beta: [
    require('@/assets/badges/ornate/closed_beta-64.webp'),
    require('@/assets/badges/ornate/closed_beta-128.webp'),
  ],
}

export function getBadgeArtwork(...badge: Parameters<typeof selectBadgeArtwork>) {
  const selected = selectBadgeArtwork(...badge)
  if (!selected) return null
  const [small, large] = PICTURES[selected.code]
  return { ...selected, source: selected.pixels === 64 ? small : large }
}
