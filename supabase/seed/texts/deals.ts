/** Talks about listings; finished ones can have what the two wrote about each other. */
export interface DealText {
  listing: string
  buyer: string
  status: 'inquiry' | 'agreed' | 'completed' | 'cancelled'
  price?: number
  age: number
  /** Stars and words of the buyer about the seller. */
  ofSeller?: [number, string]
  ofBuyer?: [number, string]
}

export const DEALS: DealText[] = [
  { listing: 'pei-festival', buyer: 'mika', status: 'inquiry', age: 0.4 },
  { listing: 'mika-winter', buyer: 'haru', status: 'inquiry', age: 0.6 },
  { listing: 'mika-shion', buyer: 'yuna', status: 'agreed', price: 1700, age: 2.5 },
  { listing: 'yuna-frost', buyer: 'sable', status: 'agreed', price: 1550, age: 3 },
  { listing: 'joey-swift', buyer: 'mika', status: 'agreed', price: 1250, age: 1 },
  { listing: 'mika-chair', buyer: 'leo_buys', status: 'agreed', price: 180, age: 12 },
  { listing: 'mika-reflector', buyer: 'joey', status: 'completed', price: 240, age: 2 },
  { listing: 'nori-keeper', buyer: 'mika', status: 'completed', price: 1400, age: 3.5 },
  { listing: 'dora-frost', buyer: 'mika', status: 'cancelled', age: 6 },
  { listing: 'mika-winter', buyer: 'kit', status: 'cancelled', age: 0.9 },
  {
    listing: 'mika-popo',
    buyer: 'pei',
    status: 'completed',
    price: 1150,
    age: 30,
    ofSeller: [5, '包得像禮物！還附了一張貓的照片 🐈'],
    ofBuyer: [5, '準時、客氣，還帶糰子來。'],
  },
  {
    listing: 'pei-mochi',
    buyer: 'mika',
    status: 'completed',
    price: 1100,
    age: 66,
    ofSeller: [5, '盒損說明很清楚，店長本人完美。'],
    ofBuyer: [5, '付款超快，店長託付給她很放心。'],
  },
  {
    listing: 'haru-sora',
    buyer: 'mika',
    status: 'completed',
    price: 1850,
    age: 25,
    ofSeller: [5, '手渡しでした。とても丁寧な方です。（中文日文混著聊也沒問題）'],
    ofBuyer: [5, '約束の時間ぴったり。また撮影の話をしましょう🌸'],
  },
  {
    listing: 'vincent-snow',
    buyer: 'kit',
    status: 'completed',
    price: 6000,
    age: 41,
    ofSeller: [
      5,
      'Came with a checklist. Every item on the checklist was there. I felt organised by proxy.',
    ],
    ofBuyer: [4, '溝通順暢，只是遲到十五分鐘（下大雨，可理解）。'],
  },
  {
    listing: 'vincent-knight',
    buyer: 'sable',
    status: 'completed',
    price: 6400,
    age: 55,
    ofSeller: [5, 'Packed like a relic. As it should be.'],
    ofBuyer: [5, '爽快，懂貨。'],
  },
  {
    listing: 'ahao-hakujun',
    buyer: 'akira',
    status: 'completed',
    price: 1050,
    age: 49,
    ofSeller: [4, '説明どおりの状態でした。箱は本当に潰れていました（笑）'],
    ofBuyer: [5, '人很好，還教我打光。'],
  },
  {
    listing: 'tetsu-cometnavy',
    buyer: 'oscar',
    status: 'completed',
    price: 1600,
    age: 19,
    ofSeller: [5, 'Few words, perfect box, exact change.'],
    ofBuyer: [5, '良い手をしている。'],
  },
]
