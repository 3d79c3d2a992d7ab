/** A member of the demo community. Everybody signs in as `<name>@tandrelix.example`. */
export interface Person {
  /**
   * The key by which the other seed modules refer to a member, and the source of the id through
   * idOfMember. A new name therefore changes the id, and places that spell it out, such as
   * seedModeration with its two members, must change along with it. Names have to be unique across
   * the three lists below.
   */
  name: string
  /** The photo to show in place of `portrait-<name>`; null for no picture. */
  avatar?: string | null
  /**
   * Free text for display, with spaces, emoji or any script. Lookups go by name instead, so this
   * can change without touching other modules.
   */
  displayName: string
  /**
   * Written in the member's language. It may be missing, as for someone who has just joined.
   */
  bio?: string
  /**
   * In Chinese whatever the member's language, so an English speaker in Taipei has 台北市 too.
   */
  city?: string
  /**
   * Keys of categories, at least one per member here. Those without a special interest have
   * 'other'.
   */
  categories: string[]
  /**
   * The language of the bio, not necessarily of the display name.
   */
  language: 'zh' | 'ja' | 'en'
  /**
   * A length of time and not a date, so the data doesn't grow old. Fractions work: 0.2 is just
   * under five hours, which makes xiaoyu a member since today. Keep it above the age of anything
   * the member does elsewhere in the seed; lowprice88 has 35 days, and the reports against that
   * account go back ten.
   */
  memberForDays: number
  /**
   * Required, so the house accounts have one as well.
   */
  birthYear: number
  /**
   * Key of a title, left out by most members. It need not match the categories: rex has
   * 'fan_other' without listing 'other'.
   */
  title?: string
  /**
   * From the service to the account name there, without an address or a leading @.
   */
  links?: Record<string, string>
}

/**
 * The house accounts have fixed ids in place of ones computed from their names, so renaming such
 * an account leaves its id as it is. The two must differ.
 */
const OFFICIAL_ID = '00000000-0000-4000-8000-000000000001'
const NEWS_ID = '00000000-0000-4000-8000-000000000002'

/** Has an account but no profile yet. Sign in with this name to see the onboarding. */
export const NEWCOMER = 'bean'

/** Has two-factor authentication. Enter the secret in an authenticator app to sign in. */
export const SECOND_FACTOR = { name: 'vincent', secret: 'JBSWY3DPEHPK3PXPJBSWY3DPEHPK3PXP' }

/**
 * Members who do take part in comments and chats. None of them sets an avatar, so a new entry
 * needs a picture called portrait- plus its name, or an avatar of its own. The entry for vincent
 * is also named in SECOND_FACTOR, and the two have to agree.
 */
export const PEOPLE: Person[] = [
  {
    name: 'mika',
    displayName: '米卡',
    bio: '窗邊自然光派。拍照五分鐘，收配件兩小時。貓叫麻糬，專長是把模型推下桌。',
    city: '台北市',
    categories: ['figma', 'nendoroid', 'megamidevice'],
    language: 'zh',
    memberForDays: 412,
    birthYear: 1996,
    title: 'fan_nendoroid',
    links: { instagram: 'mika.tinyroom', threads: 'mika.tinyroom' },
  },
  {
    name: 'ahao',
    displayName: '阿豪的格納庫',
    bio: '高雄機庫長。滲線、舊化、再滲線。老婆問就說是去年買的。',
    city: '高雄市',
    categories: ['gunpla', 'thirtymm', 'hexagear'],
    language: 'zh',
    memberForDays: 803,
    birthYear: 1988,
    title: 'fan_gunpla',
    links: { youtube: 'ahao.hangar' },
  },
  {
    name: 'pei',
    displayName: '佩佩 🍡',
    bio: '小小人的小小日子。用黏土做吃的，不能吃，試過了。',
    city: '台中市',
    categories: ['nendoroid', 'miniature'],
    language: 'zh',
    memberForDays: 268,
    birthYear: 1999,
    links: { instagram: 'pei_tinykitchen' },
  },
  {
    name: 'vincent',
    displayName: '老文',
    bio: '1/6 收藏二十年，防潮箱比衣櫃大。出清品都有實拍與瑕疵說明，歡迎慢慢問。',
    city: '新竹市',
    categories: ['hottoys', 'threezero', 'damtoys'],
    language: 'zh',
    memberForDays: 1120,
    birthYear: 1979,
    links: {
      instagram: 'sixth.scale.vincent',
      youtube: 'sixthscalevincent',
      threads: 'sixth.scale.vincent',
      facebook: 'sixth.scale.vincent',
      x: 'sixthvincent',
    },
  },
  {
    name: 'dora',
    displayName: '朵拉開團中',
    bio: '團購、併單、算運費。匯款請備註暱稱，拜託，真的拜託。',
    city: '台南市',
    categories: ['joytoy', 'figurerise', 'other'],
    language: 'zh',
    memberForDays: 655,
    birthYear: 1991,
    links: { facebook: 'dora.grouporder' },
  },
  {
    name: 'joey',
    displayName: '阿喬',
    bio: '帶模型淋雨的人。',
    city: '基隆市',
    categories: ['shf', 'mafex', 'figma'],
    language: 'zh',
    memberForDays: 340,
    birthYear: 1994,
    links: { instagram: 'joey.outdoor' },
  },
  {
    name: 'rex',
    displayName: '怪獸係數999',
    bio: '吼——————（中譯：你好，我收藏怪獸）',
    city: '桃園市',
    categories: ['godzilla', 'ultraman', 'shm'],
    language: 'zh',
    memberForDays: 190,
    birthYear: 2001,
    title: 'fan_other',
  },
  {
    name: 'akira',
    displayName: 'アキラ｜光の実験室',
    bio: '台北在住。ライト1灯でどこまで行けるか試しています。設定はだいたいキャプションに書きます。',
    city: '台北市',
    categories: ['robot_soul', 'metal_build', 'framearms'],
    language: 'ja',
    memberForDays: 530,
    birthYear: 1985,
    links: { x: 'akira_1light' },
  },
  {
    name: 'haru',
    displayName: 'はる',
    bio: 'フィギュアと季節の写真。風になびく髪が好き。ゆっくり更新です🌸',
    city: '新北市',
    categories: ['figma', 'fag', 'hatsune_miku'],
    language: 'ja',
    memberForDays: 298,
    birthYear: 1997,
  },
  {
    name: 'tetsu',
    displayName: '鉄さん',
    bio: '車、合金、古い玩具。磨けば光る。',
    city: '台中市',
    categories: ['chogokin', 'transformers', 'other'],
    language: 'ja',
    memberForDays: 940,
    birthYear: 1971,
  },
  {
    name: 'yuna',
    displayName: 'ゆな＠雪待ち',
    bio: '宜蘭の山のそばでジオラマを作っています。重曹の雪と本物の苔。写真に短いお話をつけるのが趣味。',
    city: '宜蘭縣',
    categories: ['miniature', 'figma', 'monster_hunter'],
    language: 'ja',
    memberForDays: 221,
    birthYear: 1992,
  },
  {
    name: 'kit',
    displayName: 'Kit Marlow',
    bio: 'Moved to Taipei with two suitcases. One was figures. Six-inch scale, ten-inch problems.',
    city: '台北市',
    categories: ['marvel_legends', 'gijoe', 'mezco'],
    language: 'en',
    memberForDays: 387,
    birthYear: 1990,
    links: { instagram: 'kit.sixinch' },
  },
  {
    name: 'sable',
    displayName: 'Sable',
    bio: 'Knights, dragons, candlelight. Every photo is the last page of a book I never finished.',
    city: '花蓮縣',
    categories: ['mythiclegions', 'warhammer_fantasy', 'dnd'],
    language: 'en',
    memberForDays: 476,
    birthYear: 1993,
  },
  {
    name: 'nori',
    displayName: 'Nori paints',
    bio: 'Painter of very small eyebrows. Commissions closed until I finish the pile (never).',
    city: '台東縣',
    categories: ['miniature', 'games_workshop', 'warhammer40k'],
    language: 'en',
    memberForDays: 158,
    birthYear: 1998,
  },
  {
    name: 'oscar',
    displayName: 'Oscar 🚀',
    bio: 'Spaceships on wires. Former engineer, current glue victim. Ask me about LEDs.',
    city: '新北市',
    categories: ['star_wars', 'moderoid', 'wave'],
    language: 'en',
    memberForDays: 610,
    birthYear: 1982,
    links: { youtube: 'oscar.kitbash' },
  },
]

/** Members who don't take part in comments and chats. */
export const QUIET_PEOPLE: Person[] = [
  {
    // Joined today and has nothing yet.
    name: 'xiaoyu',
    avatar: null,
    displayName: '小雨',
    categories: ['other'],
    language: 'zh',
    memberForDays: 0.2,
    birthYear: 2003,
  },
  {
    // Abandoned a deal and may not trade.
    name: 'leo_buys',
    avatar: 'trooper-grey-desk',
    displayName: 'Leo 代購',
    bio: '日韓代購、現貨快出。私訊秒回（大概）。',
    city: '桃園市',
    categories: ['shf', 'other'],
    language: 'zh',
    memberForDays: 140,
    birthYear: 1995,
  },
  {
    // Banned for fraud.
    name: 'lowprice88',
    avatar: 'box-grey-desk',
    displayName: '全網最低價 88',
    bio: '全新正版一折起！！先匯款先出貨，加好友領優惠。',
    city: '台北市',
    categories: ['other'],
    language: 'zh',
    memberForDays: 35,
    birthYear: 1990,
  },
]

/**
 * Accounts of the site itself, which bring their own id. idOfMember searches this list first:
 * 'tandrelix' gives the fixed id, while 'mika' isn't found here and gets one computed from the
 * name. A member in the other lists with one of these names would thus end up with the id of a
 * house account.
 */
export const HOUSE_ACCOUNTS: (Person & { id: string })[] = [
  {
    id: OFFICIAL_ID,
    name: 'tandrelix',
    displayName: '雲櫃手記官方',
    bio: '雲櫃手記的官方帳號。問題回報、功能建議，歡迎私訊。',
    city: '台北市',
    categories: ['other'],
    language: 'zh',
    memberForDays: 1200,
    birthYear: 1990,
  },
  {
    id: NEWS_ID,
    name: 'tandrelix_news',
    displayName: '雲櫃情報',
    bio: '新品、再販、展覽，一天看一眼就夠。',
    city: '台北市',
    categories: ['other'],
    language: 'zh',
    memberForDays: 1180,
    birthYear: 1990,
  },
]
