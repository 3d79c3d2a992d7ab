import type { PostCover } from '@/lib/post/postRecords'

/** A post that could become the cover of a product. */
export interface CoverCandidate {
  postId: string
  createdAt: string
  engagement: number
  postType: string
  /** Shown only on its author's profile. */
  profileOnly: boolean
  username: string | null
  cover: PostCover
}

interface VersionCandidates {
  versionId: string
  versionLabel: string
  candidates: readonly CoverCandidate[]
}

export type CatalogCoverChoice =
  | { kind: 'official'; url: string }
  | {
      kind: 'post'
      post: CoverCandidate
      /** The version that the post shows, if it isn't the one on the screen. */
      borrowedFrom: Omit<VersionCandidates, 'candidates'> | null
    }
  | { kind: 'placeholder' }

const COVER_POST_TYPES = ['photo', 'unbox', 'scene']

const isCoverEligible = ({ cover, profileOnly, postType }: CoverCandidate): boolean =>
  !!cover.thumb && !cover.isNsfw && !profileOnly && COVER_POST_TYPES.includes(postType)

/** Sorts the better cover first: the post with more likes and comments, then the newer one. */
function compareCandidates(a: CoverCandidate, b: CoverCandidate): number {
  if (a.engagement !== b.engagement) return b.engagement - a.engagement
  const newer = Date.parse(b.createdAt) - Date.parse(a.createdAt)
  if (newer) return newer
  return a.postId < b.postId ? -1 : a.postId > b.postId ? 1 : 0
}

export const pickCatalogCover = (candidates: readonly CoverCandidate[]): CoverCandidate | null =>
  candidates.filter(isCoverEligible).sort(compareCandidates)[0] ?? null

/** The maker's picture, else the best photo of this version, else the best of another version. */
export function resolveCatalogCover({
  officialImageUrl,
  own,
  others,
}: {
  officialImageUrl: string | null | undefined
  own: readonly CoverCandidate[]
  others: readonly VersionCandidates[]
}): CatalogCoverChoice {
  if (officialImageUrl) return { kind: 'official', url: officialImageUrl }
  const post = pickCatalogCover(own)
  if (post) return { kind: 'post', post, borrowedFrom: null }

  const borrowed = pickCatalogCover(others.flatMap(({ candidates }) => candidates))
  const lender = borrowed && others.find(({ candidates }) => candidates.includes(borrowed))
  if (!lender) return { kind: 'placeholder' }
  const { versionId, versionLabel } = lender
  return { kind: 'post', post: borrowed, borrowedFrom: { versionId, versionLabel } }
}
