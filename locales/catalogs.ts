import zhAnnouncement from './zh-Hant/announcement.json'
import zhAppeal from './zh-Hant/appeal.json'
import zhAuction from './zh-Hant/auction.json'
import zhAuth from './zh-Hant/auth.json'
import zhBadges from './zh-Hant/badges.json'
import zhCatalog from './zh-Hant/catalog.json'
import zhCategories from './zh-Hant/categories.json'
import zhChat from './zh-Hant/chat.json'
import zhCollection from './zh-Hant/collection.json'
import zhCommon from './zh-Hant/common.json'
import zhCompose from './zh-Hant/compose.json'
import zhContest from './zh-Hant/contest.json'
import zhDbErrors from './zh-Hant/dbErrors.json'
import zhDeal from './zh-Hant/deal.json'
import zhDiscover from './zh-Hant/discover.json'
import zhErrors from './zh-Hant/errors.json'
import zhFeed from './zh-Hant/feed.json'
import zhFormat from './zh-Hant/format.json'
import zhGroupbuy from './zh-Hant/groupbuy.json'
import zhGroups from './zh-Hant/groups.json'
import zhLeaderboard from './zh-Hant/leaderboard.json'
import zhListing from './zh-Hant/listing.json'
import zhMarket from './zh-Hant/market.json'
import zhNotifications from './zh-Hant/notifications.json'
import zhOptions from './zh-Hant/options.json'
import zhPost from './zh-Hant/post.json'
import zhProfile from './zh-Hant/profile.json'
import zhReport from './zh-Hant/report.json'
import zhReview from './zh-Hant/review.json'
import zhSettings from './zh-Hant/settings.json'
import zhShare from './zh-Hant/share.json'
import zhTabs from './zh-Hant/tabs.json'
import zhWanted from './zh-Hant/wanted.json'

import enAnnouncement from './en/announcement.json'
import enAppeal from './en/appeal.json'
import enAuction from './en/auction.json'
import enAuth from './en/auth.json'
import enBadges from './en/badges.json'
import enCatalog from './en/catalog.json'
import enCategories from './en/categories.json'
import enChat from './en/chat.json'
import enCollection from './en/collection.json'
import enCommon from './en/common.json'
import enCompose from './en/compose.json'
import enContest from './en/contest.json'
import enDbErrors from './en/dbErrors.json'
import enDeal from './en/deal.json'
import enDiscover from './en/discover.json'
import enErrors from './en/errors.json'
import enFeed from './en/feed.json'
import enFormat from './en/format.json'
import enGroupbuy from './en/groupbuy.json'
import enGroups from './en/groups.json'
import enLeaderboard from './en/leaderboard.json'
import enListing from './en/listing.json'
import enMarket from './en/market.json'
import enNotifications from './en/notifications.json'
import enOptions from './en/options.json'
import enPost from './en/post.json'
import enProfile from './en/profile.json'
import enReport from './en/report.json'
import enReview from './en/review.json'
import enSettings from './en/settings.json'
import enShare from './en/share.json'
import enTabs from './en/tabs.json'
import enWanted from './en/wanted.json'

import jaAnnouncement from './ja/announcement.json'
import jaAppeal from './ja/appeal.json'
import jaAuction from './ja/auction.json'
import jaAuth from './ja/auth.json'
import jaBadges from './ja/badges.json'
import jaCatalog from './ja/catalog.json'
import jaCategories from './ja/categories.json'
import jaChat from './ja/chat.json'
import jaCollection from './ja/collection.json'
import jaCommon from './ja/common.json'
import jaCompose from './ja/compose.json'
import jaContest from './ja/contest.json'
import jaDbErrors from './ja/dbErrors.json'
import jaDeal from './ja/deal.json'
import jaDiscover from './ja/discover.json'
import jaErrors from './ja/errors.json'
import jaFeed from './ja/feed.json'
import jaFormat from './ja/format.json'
import jaGroupbuy from './ja/groupbuy.json'
import jaGroups from './ja/groups.json'
import jaLeaderboard from './ja/leaderboard.json'
import jaListing from './ja/listing.json'
import jaMarket from './ja/market.json'
import jaNotifications from './ja/notifications.json'
import jaOptions from './ja/options.json'
import jaPost from './ja/post.json'
import jaProfile from './ja/profile.json'
import jaReport from './ja/report.json'
import jaReview from './ja/review.json'
import jaSettings from './ja/settings.json'
import jaShare from './ja/share.json'
import jaTabs from './ja/tabs.json'
import jaWanted from './ja/wanted.json'

/** In the order in which every language registers its catalogs. */
export const NAMESPACES = [
  'common',
  'settings',
  'tabs',
  'auth',
  'errors',
  'categories',
  'groups',
  'chat',
  'announcement',
  'report',
  'profile',
  'badges',
  'leaderboard',
  'feed',
  'compose',
  'post',
  'collection',
  'notifications',
  'catalog',
  'discover',
  'options',
  'groupbuy',
  'listing',
  'auction',
  'wanted',
  'deal',
  'market',
  'appeal',
  'review',
  'share',
  'format',
  'dbErrors',
  'contest',
] as const

export type Namespace = (typeof NAMESPACES)[number]

export const resources = {
  'zh-Hant': {
    common: zhCommon,
    settings: zhSettings,
    tabs: zhTabs,
    auth: zhAuth,
    errors: zhErrors,
    categories: zhCategories,
    groups: zhGroups,
    chat: zhChat,
    announcement: zhAnnouncement,
    report: zhReport,
    profile: zhProfile,
    badges: zhBadges,
    leaderboard: zhLeaderboard,
    feed: zhFeed,
    compose: zhCompose,
    post: zhPost,
    collection: zhCollection,
    notifications: zhNotifications,
    catalog: zhCatalog,
    discover: zhDiscover,
    options: zhOptions,
    groupbuy: zhGroupbuy,
    listing: zhListing,
    auction: zhAuction,
    wanted: zhWanted,
    deal: zhDeal,
    market: zhMarket,
    appeal: zhAppeal,
    review: zhReview,
    share: zhShare,
    format: zhFormat,
    dbErrors: zhDbErrors,
    contest: zhContest,
  },
  en: {
    common: enCommon,
    settings: enSettings,
    tabs: enTabs,
    auth: enAuth,
    errors: enErrors,
    categories: enCategories,
    groups: enGroups,
    chat: enChat,
    announcement: enAnnouncement,
    report: enReport,
    profile: enProfile,
    badges: enBadges,
    leaderboard: enLeaderboard,
    feed: enFeed,
    compose: enCompose,
    post: enPost,
    collection: enCollection,
    notifications: enNotifications,
    catalog: enCatalog,
    discover: enDiscover,
    options: enOptions,
    groupbuy: enGroupbuy,
    listing: enListing,
    auction: enAuction,
    wanted: enWanted,
    deal: enDeal,
    market: enMarket,
    appeal: enAppeal,
    review: enReview,
    share: enShare,
    format: enFormat,
    dbErrors: enDbErrors,
    contest: enContest,
  },
  ja: {
    common: jaCommon,
    settings: jaSettings,
    tabs: jaTabs,
    auth: jaAuth,
    errors: jaErrors,
    categories: jaCategories,
    groups: jaGroups,
    chat: jaChat,
    announcement: jaAnnouncement,
    report: jaReport,
    profile: jaProfile,
    badges: jaBadges,
    leaderboard: jaLeaderboard,
    feed: jaFeed,
    compose: jaCompose,
    post: jaPost,
    collection: jaCollection,
    notifications: jaNotifications,
    catalog: jaCatalog,
    discover: jaDiscover,
    options: jaOptions,
    groupbuy: jaGroupbuy,
    listing: jaListing,
    auction: jaAuction,
    wanted: jaWanted,
    deal: jaDeal,
    market: jaMarket,
    appeal: jaAppeal,
    review: jaReview,
    share: jaShare,
    format: jaFormat,
    dbErrors: jaDbErrors,
    contest: jaContest,
  },
}
