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
  price?: number
  isSensitive?: boolean
  isProfileOnly?: boolean
  isPinned?: boolean
  /** A member's shelf on which it stands. */
  shelf?: string
  /** YouTube ids. */
  videos?: string[]
  /** `[who, what]`; a third element makes it an answer in the thread above. */
  talk?: [string, string, 'answer'?][]
}

export type PostTexts = Record<string, PostText[]>
