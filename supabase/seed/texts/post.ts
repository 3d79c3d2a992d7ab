/** A post as the text files write it; who, when and how often it was liked come later. */
export interface PostText {
  text: string
  photo: string
  /** How many pictures; each has its own camera and pose. */
  shots?: number
  categories?: string[]
  scale?: string
  /** Keys of `catalog.ts`. */
  items?: string[]
  type?: 'unbox' | 'scene'
  /** What it costs; null is a price on request. */
  price?: number | null
  /** What it cost at first. */
  earlierPrice?: number
  /** The part of the first picture that is shown: left, top, width and height as fractions. */
  crop?: [number, number, number, number]
  isEdited?: boolean
  isSensitive?: boolean
  isProfileOnly?: boolean
  isPinned?: boolean
  /** A member's shelf on which it stands. */
  shelf?: string
  /** YouTube ids. */
  videos?: string[]
  talk?: Remark[]
}

/** `[who, what]`; `answer` makes it a reply in the thread above. */
export type Remark = [string, string, ('answer' | null)?, { photo?: string; isEdited?: boolean }?]

export type PostTexts = Record<string, PostText[]>
