import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { Button } from '@/components/core/Button'
import { CentredText } from '@/components/core/CentredText'
import { ShareButton, type TradeShare } from '@/components/market/TradeActions'
import { showAlertActions } from '@/lib/core/alerts'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useReplaceScreen } from '@/lib/core/screens/replaceScreen'
import { useGuestMode } from '@/lib/core/session/session'
import { useLiveText } from '@/lib/core/texts/liveText'
import { useInquiry } from '@/lib/market/inquiry'
import type { ListingRecord } from '@/lib/market/listings'
import { canSelfRestore, moderatedNotice } from '@/lib/market/moderation'
import {
  listingStatusLabel,
  nextStatuses,
  useDeleteListing,
  useListingStatus,
} from '@/lib/market/ownListings'
import { usePublicAuthAction } from '@/lib/shell/publicAuthAction'

interface ListingBarProps {
  listing: ListingRecord
  isOwn: boolean
  share: TradeShare
}

/** The actions at the bottom of a listing: its seller manages it, everybody else can ask for it. */
export const ListingBar = ({ isOwn, ...bar }: ListingBarProps) =>
  isOwn ? <SellerBar {...bar} /> : <BuyerBar {...bar} />

type BarProps = Omit<ListingBarProps, 'isOwn'>

function SellerBar({ listing, share }: BarProps) {
  const { id, status } = listing
  const { t } = useTranslation(['listing', 'common'])
  const push = useGuardedPush()
  const replaceScreen = useReplaceScreen()
  const statusLabel = useLiveText(listingStatusLabel)
  const { changeStatus, isChanging } = useListingStatus('detail.manage.statusUpdateFailed')
  const { confirmDelete, isDeleting } = useDeleteListing({
    listing,
    onDeleted: () => replaceScreen('listings/index'),
    onWithdraw: () => changeStatus(id, 'withdrawn'),
  })
  const cancel = { text: t('common:action.cancel'), style: 'cancel' } as const

  const openStatusMenu = () =>
    showAlertActions(
      t('detail.manage.statusMenuTitle'),
      t('detail.manage.statusCurrent', { status: statusLabel(status) }),
      [
        ...nextStatuses(status).map((next) => ({
          text: statusLabel(next),
          onPress: () => changeStatus(id, next),
        })),
        cancel,
      ],
    )

  function openManageMenu() {
    const isRestorable = canSelfRestore(listing)
    const isSold = status === 'sold'
    const edit = {
      text: t('detail.manage.edit'),
      onPress: () => push({ pathname: '/listings/edit/[id]', params: { id } }),
    }
    const change = { text: t('detail.manage.changeStatus'), onPress: openStatusMenu }
    showAlertActions(
      t('detail.manage.menuTitle'),
      isRestorable ? (isSold ? t('detail.manage.soldNotice') : undefined) : moderatedNotice(),
      [
        ...(isRestorable ? [edit] : []),
        ...(isRestorable && !isSold ? [change] : []),
        { text: t('detail.manage.delete'), style: 'destructive', onPress: confirmDelete },
        cancel,
      ],
    )
  }

  const label = isChanging ? 'updating' : isDeleting ? 'deleting' : 'button'
  return (
    <View className="flex-row gap-3">
      <Button
        label={t(`detail.manage.${label}`)}
        loading={isChanging || isDeleting}
        onPress={openManageMenu}
        className="flex-1"
      />
      <ShareButton share={share} />
    </View>
  )
}

function BuyerBar({ listing }: BarProps) {
  const { id, status } = listing
  const { t } = useTranslation('listing', { keyPrefix: 'detail.inquire' })
  const statusLabel = useLiveText(listingStatusLabel)
  const { isGuestReader } = useGuestMode()
  const signInFirst = usePublicAuthAction()
  const { mutate: inquire, isPending } = useInquiry(listing)
  if (status !== 'active') {
    return <Button disabled label={statusLabel(status)} onPress={() => {}} />
  }
  return (
    <View className="gap-2">
      <Button
        label={t(isPending ? 'pending' : 'button')}
        loading={isPending}
        onPress={() =>
          isGuestReader ? signInFirst(`/listings/${id}`, () => {}, 'message') : inquire()
        }
      />
      <CentredText className="text-xs text-muted">{t('hint')}</CentredText>
    </View>
  )
}
