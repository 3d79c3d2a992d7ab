/** `[who, what, more]` */
export type Line = [string, string, LineExtras?]

export interface LineExtras {
  /** How many lines above the answered one stands. */
  answers?: number
  photo?: string
  /** A key of the listings. */
  listing?: string
  /** `[author, words of the text]` */
  post?: [string, string]
  isRecalled?: boolean
  isPinned?: boolean
}

export interface Chat {
  /** Hours from the last line to the seeding. */
  quietFor: number
  /** Hours from the first to the last line. */
  lasted: number
  /** How many of the last lines mika has not read. */
  unread?: number
  lines: Line[]
}

export interface Group extends Chat {
  key: string
  name: string
  /** The first one owns it. */
  members: string[]
  invited?: string[]
  asking?: string[]
  description?: string
  isPublic?: boolean
  isOpen?: boolean
  isFeatured?: boolean
  picture: string
  code?: string
}

export const DIRECT: (Chat & { with: [string, string] })[] = [
  {
    with: ['mika', 'haru'],
    quietFor: 0.3,
    lasted: 30,
    unread: 2,
    lines: [
      ['haru', 'ミカさん、窓の写真とても素敵でした☀️'],
      ['mika', '謝謝！！我昨天五點就醒了等光，結果睡著錯過十分鐘'],
      ['haru', '（笑）光は待ってくれませんね'],
      ['mika', '週末要不要一起去淡水拍？聽說日落大概五點十分'],
      ['haru', '行きたいです！空音ちゃんも連れて行きます', { photo: 'girl-azure-dunes' }],
      ['mika', '她準備好了 😂 我帶反光板跟兩把小傘'],
      ['haru', '風が強そうなので、支柱も二本持っていきます'],
      ['haru', '土曜日、三時に駅で。たのしみ〜'],
    ],
  },
  {
    with: ['mika', 'pei'],
    quietFor: 2.2,
    lasted: 9,
    unread: 1,
    lines: [
      ['mika', '嗨佩佩，這隻還在嗎？', { listing: 'pei-festival' }],
      ['pei', '在在在～妳要的話我再多捏兩串糰子 🍡'],
      ['mika', '這是賄賂'],
      ['pei', '是誠意！'],
      ['mika', '1,200 可以嗎？我可以順便還妳上次借的小鍋子'],
      ['pei', '原來鍋子在妳那！！我找了三個月！！'],
      ['mika', '…1,300'],
      ['pei', '成交，鍋子要洗過喔'],
    ],
  },
  {
    with: ['joey', 'mika'],
    quietFor: 20,
    lasted: 6,
    lines: [
      ['mika', '想問疾風號，左把手補膠之後還能轉嗎', { listing: 'joey-swift' }],
      ['joey', '能。轉起來像新的。有點像我。'],
      ['mika', '那 1,250 面交？'],
      ['joey', '可以。下雨天見。'],
      ['mika', '你那裡每天都下雨欸'],
      ['joey', '所以哪天都可以。'],
    ],
  },
  {
    with: ['ahao', 'mika'],
    quietFor: 52,
    lasted: 3,
    lines: [
      ['mika', '豪哥救命，消光噴完霧白了'],
      ['ahao', '今天濕度幾％'],
      ['mika', '……台北'],
      ['ahao', '懂了。不要哭，再薄噴一層亮光，白霧會退，等乾再消光'],
      ['mika', '退了！！！真的退了！！！你是神'],
      ['ahao', '神也是白過三台才知道的'],
    ],
  },
  {
    with: ['mika', 'vincent'],
    quietFor: 130,
    lasted: 26,
    lines: [
      ['vincent', '米卡妳好，妳問的防潮箱型號我整理好了，120 公升以上比較不後悔。'],
      ['mika', '老文你好認真！我本來想說買個 50 公升的先擋一下'],
      ['vincent', '每個人都說先擋一下。我現在有四台。'],
      ['mika', '好，120'],
    ],
  },
  {
    with: ['mika', 'tandrelix'],
    quietFor: 260,
    lasted: 20,
    lines: [
      ['mika', '請問型錄投稿大概多久會審核？'],
      ['tandrelix', '您好！通常三個工作天內，最近投稿比較多，謝謝您的耐心。'],
      ['mika', '了解～謝謝，辛苦了'],
      ['tandrelix', '也謝謝您幫忙補資料，麵包店的貓我們也很期待 🐈'],
    ],
  },
  {
    with: ['kit', 'mika'],
    quietFor: 330,
    lasted: 2,
    lines: [
      ['kit', 'Is the winter coat still available? Asking for a six-inch friend.'],
      ['mika', 'She is 1/12 but the sleeves are short! 他可能會露出手腕'],
      ['kit', 'He has the wrists of a dockworker. I withdraw with dignity.'],
      ['mika', '哈哈哈 dignity 收到'],
    ],
  },
]

export const GROUPS: Group[] = [
  {
    key: 'taipei',
    name: '台北擺拍小隊',
    description: '週末一起拍照、互相擋風。新手歡迎，有沒有相機都可以。',
    members: ['mika', 'haru', 'akira', 'kit', 'joey', 'pei'],
    invited: ['nori'],
    asking: ['oscar', 'rex'],
    isPublic: true,
    isFeatured: true,
    picture: 'girl-azure-waves',
    code: 'MWNDW234',
    quietFor: 0.9,
    lasted: 44,
    unread: 3,
    lines: [
      ['mika', '這週六淡水，集合時間 15:00，捷運站 1 號出口。記得帶夾子！', { isPinned: true }],
      ['akira', '参加します。小さいレフ板を二枚持っていきます'],
      ['kit', 'In. I will bring the trooper and no expectations.'],
      ['joey', '會下雨。'],
      ['mika', '氣象說晴天欸'],
      ['joey', '我會去，所以會下雨。'],
      ['pei', '那我做雨天限定糰子！', { answers: 1 }],
      ['haru', '先週の写真、現像できました', { photo: 'girl-rose-shore' }],
      ['mika', '天啊這張！！可以放社團封面嗎'],
      ['haru', 'もちろんです🌸'],
      ['kit', 'wrong chat sorry', { isRecalled: true }],
      ['kit', 'Nobody saw that.'],
      ['akira', '見ました'],
      ['pei', '我也看到了'],
      ['joey', '帶傘。'],
    ],
  },
  {
    key: 'surprise',
    name: '豪哥生日驚喜（噓）',
    members: ['dora', 'mika', 'tetsu', 'vincent', 'oscar'],
    picture: 'box-crimson-studio',
    quietFor: 5,
    lasted: 60,
    lines: [
      ['dora', '預算一人 300，目標：他看了三年沒買的那台噴槍'],
      ['tetsu', '賛成。'],
      ['oscar', 'In. Should we pretend it is a broken one?'],
      ['vincent', '我有原廠盒可以換成舊的，包裝我來。'],
      ['mika', '卡片我畫！畫他跟他的兩顆鉛錘'],
      ['dora', '大家匯款請備註暱稱', { isPinned: true }],
      ['oscar', 'I wrote "Mr. Wang". Was that wrong?'],
      ['dora', '……'],
    ],
  },
  {
    key: 'kaiju',
    name: '怪獸防衛（投降）隊',
    description: '吼。（申請加入請回答：你最喜歡哪一種腳印？）',
    members: ['rex', 'nori', 'ahao', 'dora'],
    isPublic: true,
    picture: 'kaiju-olive-city',
    quietFor: 11,
    lasted: 30,
    lines: [
      ['rex', '今日災情：陽台盆栽一盆'],
      ['nori', 'I painted him a tiny apology letter.'],
      ['ahao', '機庫表示遺憾，但不出動，今天公休'],
      ['rex', '吼（感謝）'],
    ],
  },
  {
    key: 'garage',
    name: '鉄さんの車庫',
    description: '車、バイク、金属。写真だけでもどうぞ。',
    members: ['tetsu', 'joey', 'oscar', 'akira'],
    isPublic: true,
    isOpen: true,
    picture: 'car-crimson-catalog',
    quietFor: 28,
    lasted: 40,
    lines: [
      ['tetsu', '今日は磨きの日。'],
      ['oscar', 'Every day is your polishing day.'],
      ['tetsu', 'そうだ。'],
      ['akira', '名言集がまた一行増えました'],
    ],
  },
  {
    key: 'tales',
    name: 'One picture, one sentence',
    description: 'Post a photo, the next person writes the first line of its story.',
    members: ['sable', 'yuna', 'kit'],
    invited: ['mika'],
    picture: 'knight-black-snow',
    quietFor: 16,
    lasted: 20,
    lines: [
      ['sable', 'Your turn.', { photo: 'knight-gold-ruin' }],
      ['yuna', '「その鎧は、三代前から少しだけ大きい」'],
      ['kit', 'I had "Does this come in medium?" but hers is better.'],
    ],
  },
]
