export interface AuctionText {
  key: string
  seller: string
  title: string
  text: string
  photo: string
  product?: string
  scale?: string
  start: number
  step: number
  /** Days from the seeding to the end; negative when it is over. */
  ends: number
  opened: number
  bidders: string[]
  status?: 'open' | 'ended' | 'cancelled'
  antiSnipe?: 3 | 5 | 10
  isExtended?: boolean
  shots?: number
  ofSeller?: [number, string]
  ofBuyer?: [number, string]
}

export const AUCTIONS: AuctionText[] = [
  {
    key: 'prototype',
    seller: 'ahao',
    title: '白隼 試作塗裝「晨霧」一點物',
    text: '去年比賽的參賽作，三層珍珠漆。背包的兩顆鉛錘是本體的一部分。',
    photo: 'mecha-rose-studio',
    product: 'hakujun',
    scale: '1/144',
    start: 1500,
    step: 100,
    opened: 4,
    ends: 1.4,
    bidders: ['akira', 'mika', 'oscar', 'akira', 'mika'],
    antiSnipe: 5,
    shots: 2,
  },
  {
    key: 'dragon',
    seller: 'sable',
    title: 'Emberwing, repainted in old bronze',
    text: 'Four glazes, one month, no regrets. The scar over the left eye is mine; the story behind it is yours.',
    photo: 'dragon-copper-ruin',
    product: 'ember',
    start: 3000,
    step: 200,
    opened: 5,
    // Twelve minutes after the seeding, so that the end can be watched.
    ends: 0.0083,
    bidders: ['vincent', 'yuna', 'mika', 'rex', 'vincent', 'rex'],
    antiSnipe: 10,
    isExtended: true,
    shots: 2,
  },
  {
    key: 'car',
    seller: 'tetsu',
    title: '彗星GT 鏡面仕上げ',
    text: '研ぎ出し三日。指紋はつけないこと。',
    photo: 'car-gold-studio',
    product: 'comet',
    scale: '1/24',
    start: 2000,
    step: 100,
    opened: 1,
    ends: 5.5,
    bidders: [],
    antiSnipe: 3,
  },
  {
    key: 'shop',
    seller: 'mika',
    title: '窗邊小書店 場景組（含燈）',
    text: '我做過最小的書店：四十二本書、一盞燈、一把歪椅子。人偶不含。',
    photo: 'chibi-azure-window',
    start: 600,
    step: 50,
    opened: 2,
    ends: 2.8,
    bidders: ['pei', 'haru', 'yuna'],
    antiSnipe: 5,
    shots: 2,
  },
  {
    key: 'kaiju',
    seller: 'rex',
    title: '大！怪！獸！（70cm）',
    text: '太大了放不下。媽媽說選一個。',
    photo: 'kaiju-violet-city',
    start: 2500,
    step: 250,
    opened: 3,
    ends: 3.9,
    bidders: ['nori'],
  },
  {
    key: 'won',
    seller: 'haru',
    title: '空音ちゃん 手描きの瞳カスタム',
    text: '瞳を描き直しました。春の空の色です。',
    photo: 'girl-azure-greeting',
    product: 'sora',
    scale: '1/12',
    start: 1800,
    step: 100,
    opened: 16,
    ends: -9,
    bidders: ['pei', 'mika', 'pei', 'mika'],
    status: 'ended',
    ofSeller: [5, '眼睛裡真的有天空。包裝也好溫柔。'],
    ofBuyer: [5, '大切にしてくださって嬉しいです。'],
  },
  {
    key: 'lamp',
    seller: 'oscar',
    title: 'Street lamps, set of four, they really glow',
    text: 'Brass tube, warm LEDs, one button cell each. Fit anything between 1/72 and wishful thinking.',
    photo: 'ship-crimson-city',
    start: 400,
    step: 50,
    opened: 6,
    ends: -0.8,
    bidders: ['nori', 'mika', 'yuna', 'mika'],
    status: 'ended',
  },
  {
    key: 'umbrellas',
    seller: 'mika',
    title: '1/12 紙傘三把（可開合）',
    text: '紅、藍、透明。透明那把用便當盒蓋做的，防水。',
    photo: 'girl-violet-night',
    scale: '1/12',
    start: 200,
    step: 20,
    opened: 8,
    ends: -1.9,
    bidders: ['joey', 'sable', 'joey'],
    antiSnipe: 3,
    status: 'ended',
  },
  {
    key: 'unsold',
    seller: 'kit',
    title: 'Box of assorted left hands',
    text: 'Thirty-one of them. No rights. I do not know either.',
    photo: 'box-grey-desk',
    start: 300,
    step: 20,
    opened: 20,
    ends: -13,
    bidders: [],
    status: 'ended',
  },
  {
    key: 'sold',
    seller: 'mika',
    title: '四季少女 服裝組（手縫）',
    text: '五件上衣、三條裙子、一條圍巾。縫線直的部分是運氣。',
    photo: 'girl-gold-shelf',
    start: 500,
    step: 50,
    opened: 30,
    ends: -24,
    bidders: ['haru', 'dora', 'haru', 'dora'],
    status: 'ended',
    ofSeller: [5, '縫線比我的人生還直。'],
    ofBuyer: [4, '補款晚了一天，有先說，OK的。'],
  },
  {
    key: 'called-off',
    seller: 'nori',
    title: 'Painted base, mossy bridge',
    text: 'Called off: I dropped it. The moss survived.',
    photo: 'knight-olive-woods',
    start: 400,
    step: 50,
    opened: 6,
    ends: 1,
    bidders: [],
    status: 'cancelled',
  },
]
