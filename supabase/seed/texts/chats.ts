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
  /** The title of a wanted post. */
  wanted?: string
  isEdited?: boolean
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
    lasted: 400,
    unread: 3,
    lines: [
      ['mika', '開群！以後約拍都在這裡講，不用一個一個私訊了 🎉'],
      ['haru', 'わーい、よろしくお願いします🌸'],
      ['joey', '在。'],
      ['pei', '大家好～我帶點心（黏土的）'],
      ['kit', 'Hello from the tallest and least skilled member.'],
      ['akira', 'よろしくお願いします。ライト担当です'],
      ['mika', '先把這次的守則貼著：不擋路、不留垃圾、有人摔模型要一起默哀', { isPinned: true }],
      ['kit', 'How long is the moment of silence?'],
      ['joey', '看比例。1/6 比較久。', { answers: 1 }],
      ['pei', '黏土人頭大，也要久一點'],
      ['akira', '先日の写真です。一灯だけで撮りました', { photo: 'mecha-black-studio' }],
      ['mika', '一燈？？那個邊光從哪裡來的'],
      ['akira', '白い紙です。右の外に立てています'],
      ['haru', '紙、えらい'],
      ['kit', 'I bought a 200 dollar softbox and this man uses paper.'],
      ['akira', '紙は三円です', { answers: 1 }],
      ['joey', '雨天用塑膠袋也行。袋子會發光。'],
      ['mika', '這篇大家一定要看，光的順序寫得超清楚', { post: ['ahao', '舊化教學'] }],
      ['pei', '第四步「停手」我也學不會啊啊啊'],
      ['haru', '私もです…つい足してしまう'],
      ['mika', '對了有人要買東西嗎，佩佩在出清祭典版', { listing: 'pei-festival' }],
      ['pei', '對對對！！群友優先，附糰子'],
      ['kit', 'Does the dumpling count as food on customs forms?'],
      ['pei', '是藝術品'],
      ['joey', '吃過的人都說是藝術品。'],
      ['mika', '我自己也在找這隻，誰看到拜託喊我', { wanted: '徵 麻糬店長 夏日祭典版' }],
      ['pei', '米卡妳上面不是才貼我的賣場？？', { answers: 1 }],
      ['mika', '……我要兩隻。不要問。'],
      ['joey', '不問。'],
      ['akira', '同じ子が二人いると、影の練習に便利です'],
      ['mika', '你看！專業的都這樣說！', { answers: 1 }],
      ['haru', '今週の土曜日はどうですか？夕方の光がきれいな季節です'],
      ['kit', 'Saturday works. Sunday I must be an adult.'],
      ['joey', '都行。'],
      ['pei', '我可以！但三點前要餵貓'],
      ['mika', '我查一下日落'],
      ['mika', '日落 17:08，藍調時刻大概到 17:30', { isEdited: true }],
      ['akira', 'では十五時集合がよさそうですね。ゴールデンアワーまで準備できます'],
      ['haru', '賛成です'],
      ['kit', 'Location? I can carry things. It is my main skill.'],
      ['mika', '候選：淡水河邊、北門旁邊的階梯、我家陽台'],
      ['joey', '河邊。'],
      ['pei', '河邊 +1，想拍店長看海'],
      ['haru', '川辺に一票。風対策だけしっかり'],
      ['akira', '川辺で。日が沈む方向も確認しました'],
      ['kit', 'River. The trooper has always wanted to look at water and think.'],
      ['mika', '那就淡水！全票通過，陽台落選，麻糬鬆一口氣'],
      ['pei', '麻糬是貓還是店長'],
      ['mika', '都是', { answers: 1 }],
      ['joey', '上次在那裡拍的。參考一下位置。', { photo: 'bike-black-shore' }],
      ['haru', '低い位置から撮っているのですね。レジャーシート持っていきます'],
      ['akira', 'この角度なら、逆光に小さいレフ板一枚で足ります', { answers: 2 }],
      ['kit', 'What should a beginner bring? Asking for myself.'],
      ['mika', '夾子、濕紙巾、一塊黑布，還有行動電源'],
      ['joey', '備用襪子。'],
      ['mika', '對，備用襪子，聽喬哥的', { answers: 1 }],
      ['kit', 'Packing list now has more socks than figures.'],
      ['pei', '我今天先練習了一下水邊，用果凍做的 🌊', { photo: 'chibi-mint-meadow' }],
      ['haru', 'ゼリー！？おいしそうな川です'],
      ['akira', '反射が本物みたいです。勉強になります'],
      ['mika', '佩佩妳是天才還是肚子餓'],
      ['pei', '都是'],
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
    members: ['rex', 'nori', 'ahao', 'dora', 'mika'],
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
