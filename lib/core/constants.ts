import { settings } from '@/lib/core/settings'

// Stored vocabularies, in the order in which forms offer them. What people read comes from
// `optionLabels.ts`, never from here.

export const TW_COUNTIES = [
  '基隆市',
  '台北市',
  '新北市',
  '桃園市',
  '新竹市',
  '新竹縣',
  '苗栗縣',
  '台中市',
  '彰化縣',
  '南投縣',
  '雲林縣',
  '嘉義市',
  '嘉義縣',
  '台南市',
  '高雄市',
  '屏東縣',
  '宜蘭縣',
  '花蓮縣',
  '台東縣',
  '澎湖縣',
  '金門縣',
  '連江縣',
] as const

export const SCALES = [
  '1/3',
  '1/4',
  '1/5',
  '1/6',
  '1/7',
  '1/8',
  '1/10',
  '1/12',
  '1/18',
  '1/24',
  '1/60',
  '1/100',
  '1/144',
  '3.75吋',
  '4吋',
  '6吋',
  '7吋',
  '8吋',
  '12吋',
  '無比例',
  '未知比例',
] as const

/** Box conditions of a collection item; all but the first mean that the item was opened. */
export const BOX_CONDITIONS = ['全新未拆', '已拆封', '二手良好', '盒損', '無外盒'] as const

export const OPENED_STATES = [
  { value: 'sealed', label: '未拆封' },
  { value: 'opened_unused', label: '已拆封未使用' },
  { value: 'used', label: '已使用' },
] as const

export const BOX_STATES = [
  { value: 'intact', label: '盒完整' },
  { value: 'minor_wear', label: '盒微損' },
  { value: 'damaged', label: '盒損' },
  { value: 'no_box', label: '無外盒' },
] as const

/** What a seller may disclose; `defect` marks what counts against the item. */
export const DISCLOSURES = [
  { value: 'missing_parts', label: '缺件', defect: true },
  { value: 'loose_joints', label: '鬆關節', defect: true },
  { value: 'broken_pegs', label: '斷樁／裂痕', defect: true },
  { value: 'repaint_repair', label: '補漆／黏修', defect: true },
  { value: 'modified', label: '改造', defect: true },
  { value: 'yellowing', label: '泛黃／變色', defect: true },
  { value: 'sticky', label: '出油／黏手', defect: true },
  { value: 'bonus_included', label: '附特典／限定贈品', defect: false },
  { value: 'unchecked_sealed', label: '未拆未檢查', defect: false },
] as const

export const AUTHENTICITY_OPTIONS = [
  { value: 'official', label: '正版' },
  { value: 'third_party', label: '副廠' },
  { value: 'gk', label: 'GK' },
] as const

export const COLLECTION_TABS = [
  { value: 'owned', label: '已有' },
  { value: 'preordered', label: '已預購' },
  { value: 'wanted', label: '想要' },
  { value: 'for_sale', label: '想出讓' },
] as const

export const PAYMENT_METHODS = [
  { value: 'bank_transfer', label: '匯款後寄出' },
  { value: 'seven_eleven_pay', label: '7-11 賣貨便' },
  { value: 'family_mart_pay', label: '全家好賣+' },
  { value: 'meetup', label: '面交' },
  { value: 'cod', label: '貨到付款' },
] as const

/** Minutes by which a late bid extends an auction. */
export const ANTI_SNIPE_OPTIONS = [
  { value: 0, label: '不延長' },
  { value: 3, label: '延 3 分' },
  { value: 5, label: '延 5 分' },
  { value: 10, label: '延 10 分' },
] as const

export const GROUP_ORDER_MAX_ITEMS = 10
export const AUCTION_MAX_IMAGES = 6

/** The terms that every member must have accepted. */
export const TOS_VERSION = '2026-10-30'

export const LEGAL_URLS = {
  terms: `${settings.legalBaseUrl}/terms`,
  privacy: `${settings.legalBaseUrl}/privacy`,
  community: `${settings.legalBaseUrl}/community`,
  trading: `${settings.legalBaseUrl}/trading`,
} as const

/** The very documents that a member consents to, which never change afterwards. */
export const CONSENT_LEGAL_URLS = {
  terms: `${settings.legalBaseUrl}/versions/${TOS_VERSION}/terms.html`,
  privacy: `${settings.legalBaseUrl}/versions/${TOS_VERSION}/privacy.html`,
} as const

export const WEB_BASE_URL = settings.webBaseUrl

export const postShareUrl = (id: string) => `${WEB_BASE_URL}/post/${id}`
export const userShareUrl = (id: string) => `${WEB_BASE_URL}/user/${id}`
export const listingShareUrl = (id: string) => `${WEB_BASE_URL}/listings/${id}`
export const auctionShareUrl = (id: string) => `${WEB_BASE_URL}/auctions/${id}`
export const wantedShareUrl = (id: string) => `${WEB_BASE_URL}/wanted/${id}`
export const groupOrderShareUrl = (id: string) => `${WEB_BASE_URL}/group-orders/${id}`

export const SUPPORT_EMAIL = settings.supportEmail
/** Compared with the typed address in lower case. */
export const DEMO_REVIEW_EMAIL = settings.demoReviewEmail.toLowerCase()

export const DISCORD_LOGIN_ENABLED: boolean = false
