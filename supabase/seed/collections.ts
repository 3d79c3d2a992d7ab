/*
 * Gives each person in `PEOPLE` a collection: a handwritten one for mika, and for the others one
 * drawn from the product catalog. The pieces are built once with their ids and dates, then split
 * over a main table and one for private details such as price and note. Finally some of mika's
 * pieces are linked to the posts that show them, which are looked up by a part of their text.
 */
import type { Queries } from '../../dev/backend/database'

import type { Album } from './album'
import { idOfProduct, PRODUCTS } from './catalog'
import { idOfMember } from './members'
import { PEOPLE } from './people'
import { postOf } from './posts'
import { randomFrom } from './random'
import { daysAgo, idOf, insertRows } from './rows'
import { KEEPSAKES } from './texts/keepsakes'

/**
 * A piece needs a `product` from the catalog or a `name` of its own, since its id is made from the
 * first of these that it has.
 */
interface Piece {
  status: 'owned' | 'preordered' | 'wanted' | 'for_sale'
  product?: string
  name?: string
  brand?: string
  box?: string
  price?: number
  channel?: string
  note?: string
  /** The member's own photo of the item. */
  photo?: string
}

/**
 * The order matters, because the first piece becomes the newest and the keepsakes at the end the
 * oldest.
 */
const MIKAS: Piece[] = [
  {
    status: 'owned',
    product: 'sora',
    box: '已拆封',
    price: 2050,
    channel: '月見堂官網',
    note: '右手手腕第二組比較緊，先加熱。',
    photo: 'girl-azure-window',
  },
  {
    status: 'owned',
    product: 'kohane',
    box: '已拆封',
    price: 2180,
    channel: '朵拉團購',
    note: '表情件放在第二格抽屜。',
    photo: 'girl-rose-shelf',
  },
  {
    status: 'owned',
    product: 'shion',
    box: '二手良好',
    price: 1700,
    channel: '光華商場',
    photo: 'girl-violet-night',
  },
  {
    status: 'owned',
    product: 'mochi',
    box: '盒損',
    price: 1100,
    channel: '佩佩讓的',
    note: '盒損是貓，不是賣家。',
    photo: 'chibi-rose-desk',
  },
  { status: 'owned', product: 'popo', box: '全新未拆', price: 1280, channel: '模型店' },
  {
    status: 'owned',
    name: '外婆家的小木椅',
    brand: '手作',
    box: '無外盒',
    price: 120,
    channel: '市集',
    note: '1/12 剛剛好，拍照救星。',
  },
  {
    status: 'owned',
    name: '扭蛋咖啡機 第三彈',
    brand: '扭蛋',
    box: '無外盒',
    price: 80,
    channel: '扭蛋機',
  },
  {
    status: 'preordered',
    product: 'mochiRain',
    price: 1450,
    channel: '朵拉團購',
    note: '尾款月底前。',
  },
  {
    status: 'preordered',
    product: 'hakujunClear',
    price: 1680,
    channel: '展場',
    note: '幫弟弟訂的。真的。',
  },
  { status: 'wanted', product: 'mochiFestival' },
  { status: 'wanted', product: 'emberFrost', note: '先量櫃子。' },
  { status: 'wanted', product: 'swift' },
  {
    status: 'for_sale',
    product: 'soraWinter',
    box: '二手良好',
    price: 2300,
    channel: '月見堂官網',
    photo: 'girl-ivory-shelf',
  },
  ...KEEPSAKES.map(([name, brand, price, channel]): Piece => ({
    status: 'owned',
    name,
    brand,
    box: '無外盒',
    price,
    channel,
  })),
]

/** Posts that mika made from collection items: a part of the text, and the item's product. */
const SHOWN = { 早上八點十分: 'sora', 小羽到貨: 'kohane', '麻糬又把她推下去了。': 'mochi' }

/**
 * The opened box is listed twice so that it is picked more often than the other conditions.
 */
const BOXES = ['全新未拆', '已拆封', '已拆封', '二手良好', '盒損'] as const

/** Items of other members, with products that match their interests. */
function piecesOf(name: string, categories: string[]): Piece[] {
  // A source of its own for each member keeps one member's draws from shifting those of another.
  const random = randomFrom(`collection of ${name}`)
  const keys = Object.keys(PRODUCTS)
  const liked = keys.filter(
    (key) => PRODUCTS[key]!.by === name || categories.includes(PRODUCTS[key]!.category),
  )
  // Random extras may repeat a liked product. The `Set` drops these, as two pieces with the same
  // owner and product would get the same id.
  return [...new Set([...liked, ...random.some(keys, random.whole(3, 8))])].map((product) => {
    const status = random.pick(['owned', 'owned', 'owned', 'preordered', 'wanted'] as const)
    if (status !== 'owned') return { status, product }
    // Prices vary around the catalog price and are rounded to tens: 1450 times 0.93 is 1348.5 and
    // becomes 1350.
    const price = Math.round((PRODUCTS[product]!.price * random.between(0.8, 1.1)) / 10) * 10
    return { status, product, box: random.pick(BOXES), price }
  })
}

export const idOfPiece = (owner: string, thing: string): string =>
  idOf('piece', `${owner} ${thing}`)

export async function seedCollections(tx: Queries, album: Album): Promise<void> {
  // Spreads the pieces over the latest 80 percent of the membership, so none is older than the
  // account. For 100 days and 4 pieces the ages are 20, 40, 60 and 80 days.
  const pieces = PEOPLE.flatMap(({ name, categories, memberForDays }) =>
    (name === 'mika' ? MIKAS : piecesOf(name, categories)).map((piece, i, all) => ({
      ...piece,
      id: idOfPiece(name, piece.product ?? piece.name!),
      owner: name,
      created_at: daysAgo((memberForDays * 0.8 * (i + 1)) / all.length),
    })),
  )
  await insertRows(
    tx,
    'public.collection_items',
    pieces.map((piece) => ({
      id: piece.id,
      user_id: idOfMember(piece.owner),
      catalog_item_id: piece.product ? idOfProduct(piece.product) : null,
      status: piece.status,
      notify_on_listing: piece.status === 'wanted',
      notify_other_versions: piece.status === 'wanted',
      is_public: false,
      box_condition: piece.box ?? null,
      created_at: piece.created_at,
    })),
  )
  // Uses the same `pieces` array as the insert above, so that both halves of an item share an id.
  // A photo is stored as the whole object from `album.add`, with its size, not just as a path.
  await insertRows(
    tx,
    'public.collection_item_private',
    pieces.map((piece) => ({
      item_id: piece.id,
      custom_name: piece.name ?? null,
      custom_brand: piece.brand ?? null,
      photos: piece.photo ? [album.add('collection-images', piece.owner, piece.photo)] : [],
      purchase_price: piece.price ?? null,
      purchase_channel: piece.channel ?? null,
      note: piece.note ?? null,
    })),
  )
  // Each product in `SHOWN` must also be in `MIKAS`, because the id is computed from the name and
  // not looked up.
  await insertRows(
    tx,
    'private.collection_item_posts',
    Object.entries(SHOWN).map(([words, product]) => ({
      post_id: postOf('mika', words).id,
      collection_item_id: idOfPiece('mika', product),
    })),
  )
}
