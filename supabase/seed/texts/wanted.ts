export interface WantedText {
  by: string
  title: string
  text: string
  age: number
  product?: string
  budget?: number
  condition?: 'new' | 'used'
  photo?: string
  meetup?: string
  status?: 'open' | 'closed' | 'fulfilled'
}

export const WANTED: WantedText[] = [
  {
    by: 'mika',
    product: 'mochiFestival',
    title: '徵 麻糬店長 夏日祭典版',
    text: '盒損沒關係，貓也會弄。希望浴衣腰帶件在。',
    age: 3,
    budget: 1400,
    condition: 'used',
    meetup: '台北市',
    photo: 'chibi-rose-catalog',
  },
  {
    by: 'sable',
    title: 'Wanted: any dragon with intact wings',
    text: 'Paint condition irrelevant, I will repaint it anyway. Wings are not negotiable.',
    age: 0.5,
    budget: 5000,
    photo: 'dragon-black-studio',
  },
  {
    by: 'rex',
    product: 'garudonLava',
    title: '徵岩甲獸熔岩版！！',
    text: '預購睡過頭！！！請幫幫我！！！',
    age: 1.4,
    budget: 3800,
    condition: 'new',
    meetup: '桃園市',
    photo: 'kaiju-crimson-ruin',
  },
  {
    by: 'haru',
    title: '小さなピアノ（1/12）を探しています',
    text: '音は鳴らなくて大丈夫です。黒か白でお願いします。',
    age: 5,
    budget: 900,
    photo: 'girl-ivory-window',
  },
  {
    by: 'oscar',
    title: 'Looking for clear canopies, 1/72 or so',
    text: 'Broken kits welcome. I only want the glass.',
    age: 7,
    budget: 300,
    condition: 'used',
  },
  { by: 'tetsu', title: '昔のミニカー用タイヤ', text: '直径十八ミリ。四本。', age: 9, budget: 200 },
  {
    by: 'ahao',
    product: 'hakujunNight',
    title: '徵 白隼夜間迷彩版 水貼',
    text: '只缺水貼，貼歪了，不要笑。',
    age: 12,
    budget: 150,
  },
  {
    by: 'mika',
    product: 'sora',
    title: '徵 空音 替換手腕',
    text: '已找到，謝謝はる！',
    age: 26,
    budget: 100,
    status: 'fulfilled',
  },
  {
    by: 'kit',
    title: 'One left boot, six-inch scale',
    text: 'Long story. Storm drain. He has been hopping.',
    age: 18,
    budget: 100,
    status: 'closed',
    photo: 'trooper-grey-desk',
  },
]
