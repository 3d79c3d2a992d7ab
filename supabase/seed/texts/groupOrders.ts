export interface GroupOrderText {
  key: string
  organizer: string
  title: string
  text: string
  items: {
    title: string
    price: number
    photo: string
    product?: string
    limit?: number
    perPerson?: number
  }[]
  opened: number
  /** Days from the seeding; negative when it is over. */
  closes: number
  delivery: string
  status?: 'open' | 'closed' | 'cancelled'
  /** Only for the members of this group of `texts/chats.ts`, or for those invited. */
  group?: string
  invited?: string[]
  limit?: number
  /** Pieces of each item by member. */
  joins: Record<string, number[]>
  /** Who took something else before: days before the seeding, and the pieces until then. */
  changes?: Record<string, [number, number[]]>
  notes?: Record<string, string>
  /** What the organizer did: days before the seeding, the step, and the earlier or new end. */
  log?: [number, 'closed' | 'cancelled' | 'reopened' | 'close_at_changed', number?][]
  /** Pictures of the order as a whole. */
  overview?: string[]
  ofSeller?: Record<string, [number, string]>
  ofBuyer?: Record<string, [number, string]>
  isSponsored?: boolean
}

export const ORGANIZERS = ['dora', 'vincent', 'oscar', 'mika']

export const GROUP_ORDERS: GroupOrderText[] = [
  {
    key: 'night',
    organizer: 'dora',
    title: '白隼 夜間迷彩版＋配件包 第二團',
    text: '第一團滿得太快，第二團來了！\n・價格含關稅，國內運費另計\n・超商取貨滿兩件免運\n・匯款請備註暱稱（拜託）',
    items: [
      {
        title: '白隼 一型 夜間迷彩版',
        price: 1280,
        product: 'hakujunNight',
        photo: 'mecha-navy-catalog',
        limit: 30,
        perPerson: 3,
      },
      {
        title: '展覽限定透明版',
        price: 1550,
        product: 'hakujunClear',
        photo: 'mecha-azure-catalog',
        limit: 8,
        perPerson: 1,
      },
      { title: '武器配件包（四件）', price: 260, photo: 'mecha-grey-desk' },
    ],
    opened: 3,
    closes: 4.5,
    delivery: '約 2 個月後到倉',
    joins: {
      ahao: [2, 0, 2],
      akira: [1, 1, 0],
      mika: [0, 1, 1],
      oscar: [1, 1, 0],
      kit: [1, 0, 0],
      tetsu: [0, 1, 0],
    },
    notes: { ahao: '兩台分開包，謝謝團主', mika: '透明版是弟弟的！' },
    isSponsored: true,
  },
  {
    key: 'rain',
    organizer: 'dora',
    title: '麻糬店長 雨衣版',
    text: '小鴨色雨衣、會開的傘。收單後三天內付訂金一半。',
    items: [
      {
        title: '雨衣版店長',
        price: 1290,
        product: 'mochiRain',
        photo: 'chibi-gold-catalog',
        limit: 12,
        perPerson: 2,
      },
      { title: '小雨鞋替換件', price: 90, photo: 'chibi-gold-desk' },
    ],
    opened: 6,
    closes: 0.6,
    delivery: '下個月中',
    limit: 24,
    log: [[2, 'close_at_changed', -0.5]],
    joins: { pei: [2, 2], haru: [1, 1], yuna: [1, 0], nori: [1, 1], joey: [1, 1] },
    notes: { pei: '想要兩把傘都是好的 🥺' },
  },
  {
    key: 'tools',
    organizer: 'mika',
    title: '拍照小物合購：透明支架、柔光紙',
    text: '跟工廠直接拿，十份起跳。我家客廳當倉庫，貓負責品管。',
    items: [
      {
        title: '透明支架 三節',
        price: 65,
        photo: 'girl-mint-studio',
        perPerson: 10,
      },
      { title: '柔光紙 A3 十張', price: 80, photo: 'girl-ivory-window' },
    ],
    opened: 2,
    closes: 8,
    delivery: '兩週內',
    group: 'taipei',
    joins: { akira: [4, 2], haru: [3, 2], kit: [2, 1], joey: [1, 0], pei: [2, 2] },
    changes: { akira: [1.1, [2, 1]], kit: [0.5, [1, 1]], joey: [0.2, [3, 0]] },
    log: [[1.2, 'close_at_changed', 5]],
    overview: ['girl-mint-window', 'girl-azure-greeting'],
    notes: { kit: 'Is the cat certified?' },
  },
  {
    key: 'grass',
    organizer: 'mika',
    title: '草粉與苔蘚 團購（已收單）',
    text: '四種綠，一包 50g。收到後請先開窗再開袋，相信我。',
    items: [
      { title: '草粉 初夏', price: 110, photo: 'girl-mint-meadow' },
      { title: '苔蘚 深林', price: 140, photo: 'girl-mint-studio', limit: 12 },
    ],
    opened: 26,
    closes: -12,
    status: 'closed',
    delivery: '已全部寄出',
    joins: { yuna: [2, 3], nori: [1, 1], pei: [1, 0], sable: [0, 2] },
    changes: { yuna: [15, [2, 1]] },
    log: [
      [19, 'cancelled'],
      [18.5, 'reopened', -12],
      [12, 'closed'],
    ],
    notes: { sable: 'Dark moss only. It is for a curse.' },
    ofSeller: { yuna: [5, '苔がふかふかでした。猫の毛も一本入っていました（うれしい）'] },
    ofBuyer: { pei: [5, '匯款快、還畫了收據。'] },
  },
  {
    key: 'backdrops',
    organizer: 'mika',
    title: '天空背景布 60×90',
    text: '只有兩個人想要，廠商要五張才開機。先取消，湊到人再開！',
    items: [{ title: '背景布 傍晚', price: 390, photo: 'girl-azure-greeting' }],
    opened: 16,
    closes: -6,
    status: 'cancelled',
    delivery: '—',
    joins: { haru: [1], akira: [1] },
    log: [[6, 'cancelled']],
  },
  {
    key: 'lights',
    organizer: 'oscar',
    title: 'Tiny LEDs, pre-wired, for friends',
    text: 'I am ordering a reel anyway. 0402, warm white, already soldered because I love you.',
    items: [
      {
        title: 'Warm white, 10 pieces',
        price: 120,
        photo: 'ship-violet-studio',
        limit: 40,
      },
      {
        title: 'Red, blinking, 5 pieces',
        price: 110,
        photo: 'ship-crimson-city',
      },
    ],
    opened: 1,
    closes: 6,
    delivery: 'When the reel arrives',
    invited: ['mika', 'pei', 'akira', 'nori', 'ahao'],
    joins: { pei: [2, 0], ahao: [3, 2] },
  },
  {
    key: 'kaiju',
    organizer: 'dora',
    title: '岩甲獸 登陸版（已結團）',
    text: '船在海上，進度每週五更新。',
    items: [
      {
        title: '岩甲獸 登陸版',
        price: 2900,
        product: 'garudon',
        photo: 'kaiju-olive-catalog',
        limit: 10,
      },
    ],
    opened: 40,
    closes: -18,
    status: 'closed',
    delivery: '月底到港',
    joins: { rex: [2], mika: [1], nori: [1], yuna: [1] },
    log: [[18, 'closed']],
    notes: { rex: '吼！' },
    ofSeller: {
      mika: [5, '每週進度報告比連續劇好看。'],
      rex: [5, '牠自由了！又被清關了！五星！'],
    },
    ofBuyer: { mika: [5, '有備註暱稱，模範團員。'], rex: [4, '備註寫了「吼」，我猜到了。'] },
  },
  {
    key: 'soldiers',
    organizer: 'vincent',
    title: '1/6 布製背帶 訂製',
    text: '裁縫師傅退休，抱歉取消，訂金已全數退回。',
    items: [{ title: '帆布背帶組', price: 480, photo: 'trooper-olive-desk' }],
    opened: 30,
    closes: -20,
    status: 'cancelled',
    delivery: '—',
    joins: { kit: [1], joey: [1] },
    log: [[20, 'cancelled']],
  },
]
