import { settings } from '@/lib/core/settings'

/** The terms that every member must have accepted. */
export const TOS_VERSION = '2026-10-30'

export const LEGAL_URLS = {
  terms: `${settings.legalBaseUrl}/terms`,
  privacy: `${settings.legalBaseUrl}/privacy`,
  community: `${settings.legalBaseUrl}/community`,
  trading: `${settings.legalBaseUrl}/trading`,
} as const

/** The exact versions that a member consents to. These documents never change. */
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
/** In lower case, to be compared with the typed address. */
export const DEMO_REVIEW_EMAIL = settings.demoReviewEmail.toLowerCase()
