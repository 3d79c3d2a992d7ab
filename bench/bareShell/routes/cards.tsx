import { CardList } from '../parts/CardList'

const PICTURE = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"><rect width="8" height="8"/></svg>',
)}`
const POSTS = Array.from({ length: 110 }, (_, index) => ({
  id: String(index),
  caption: `Card ${index}`,
  profiles: { username: `member_${index}`, display_name: `Member ${index}` },
  avatar: PICTURE,
  picture: PICTURE,
}))

/** A long list to scroll through. */
export default function Cards() {
  return <CardList posts={POSTS} />
}
