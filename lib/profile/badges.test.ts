import { badgeVectorSpec, getKnownBadgeTier, selectBadgeArtwork } from '@/lib/profile/badges'

test.each([
  ['posts_10', 2, 50, 1, 64],
  ['posts_10', 2, 50, 3, 128],
  ['posts_10', 2, 32, 2, 64],
  ['founding_host', 4, 64, 1, 64],
  ['posts_10', 3, 50, 1, undefined],
  ['no_such_badge', 1, 50, 1, undefined],
  ['constructor', 1, 50, 1, undefined],
  [null, 1, 50, 1, undefined],
])('%s of tier %i at %i points × %i has the picture of %s pixels', (code, tier, size, ratio, px) =>
  expect(selectBadgeArtwork(code, tier, size, ratio)?.pixels).toBe(px),
)

test('the tier follows from the code if the badge has a picture of one tier', () => {
  expect(getKnownBadgeTier('contest_001_rank_1')).toBe(3)
  expect(getKnownBadgeTier('onboarding')).toBeUndefined()
  expect(getKnownBadgeTier('no_such_badge')).toBeUndefined()
})

test.each([
  ['future_badge', 'no icon', 7, 'seal-variant', '#c08a5e'],
  ['posts_10', 'camera', 3, 'camera', '#f0c64a'],
  ['night_owl', 'moon', 4, 'weather-night', '#9b8bff'],
])('without a picture, %s (%s, tier %i) is a %s in %s', (code, icon, tier, glyph, color) =>
  expect(badgeVectorSpec(code, icon, tier)).toMatchObject({ glyph, color }),
)
