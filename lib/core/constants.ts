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

// Codes, named by lib/core/optionLabels.ts.

export const OPENED_STATES = ['sealed', 'opened_unused', 'used'] as const

export const BOX_STATES = ['intact', 'minor_wear', 'damaged', 'no_box'] as const

/** What counts against an item. */
export const DEFECTS = [
  'missing_parts',
  'loose_joints',
  'broken_pegs',
  'repaint_repair',
  'modified',
  'yellowing',
  'sticky',
] as const

/** What a seller may disclose. */
export const DISCLOSURES = [...DEFECTS, 'bonus_included', 'unchecked_sealed'] as const

export const AUTHENTICITY_OPTIONS = ['official', 'third_party', 'gk'] as const

export const COLLECTION_TABS = ['owned', 'preordered', 'wanted', 'for_sale'] as const

export const PAYMENT_METHODS = [
  'bank_transfer',
  'seven_eleven_pay',
  'family_mart_pay',
  'meetup',
  'cod',
] as const

/** Minutes by which a late bid extends an auction. */
export const ANTI_SNIPE_OPTIONS = [0, 3, 5, 10] as const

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
