import { useIsFetching } from '@tanstack/react-query'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Field } from '@/components/core/Field'
import { ListRow } from '@/components/core/ListRow'
import { Sheet } from '@/components/core/Sheet'
import { TextField } from '@/components/core/TextField'
import { CloseTimePicker } from '@/components/market/CloseTimePicker'
import { stamp, useNowUntil } from '@/lib/core/clock'
import { useLiveText } from '@/lib/core/texts/liveText'
import type { useManageOrder } from '@/lib/group-orders/managing'
import {
  groupOrderKey,
  isEffectivelyOpen,
  refreshOrderScreens,
  TEXT_MAX,
  type GroupOrderRecord,
} from '@/lib/group-orders/orders'
import { canSelfRestore, moderatedNotice } from '@/lib/market/moderation'

interface ManageBarProps {
  order: GroupOrderRecord
  manage: ReturnType<typeof useManageOrder>
  onCancelled: () => void
}

/** The organizer's buttons, which depend on the status of the order. */
export function ManageBar({ order, manage, onCancelled }: ManageBarProps) {
  const { t } = useTranslation('groupbuy')
  const now = useNowUntil(order.close_at)
  const notice = useLiveText(moderatedNotice)
  const [isEditing, setEditing] = useState(false)
  const { close, cancel } = manage

  return (
    <>
      {isEffectivelyOpen(order, now) ? (
        <View className="gap-1">
          <View className="flex-row gap-3">
            <Button
              variant="secondary"
              label={t('manage.bar.edit')}
              // The sheet shows the stored order, so it waits for the last edit and refetches the order.
              disabled={manage.edit.isPending}
              onPress={() => {
                void refreshOrderScreens(order.id)
                setEditing(true)
              }}
            />
            <Button
              className="flex-1"
              label={t(close.isPending ? 'manage.bar.closing' : 'manage.bar.close')}
              disabled={close.isPending}
              onPress={manage.askToClose}
            />
          </View>
          <Button
            size="sm"
            variant="dangerGhost"
            label={t(cancel.isPending ? 'manage.bar.cancelling' : 'manage.bar.cancel')}
            disabled={cancel.isPending}
            onPress={() => manage.askToCancel(onCancelled)}
          />
        </View>
      ) : canSelfRestore(order) ? (
        <ReopenButton reopen={manage.reopen} />
      ) : (
        <Text className="py-2 text-center text-sm text-danger">{notice()}</Text>
      )}
      {/* Stays open when the order closes meanwhile: the organizer may be typing. */}
      <EditSheet
        visible={isEditing}
        order={order}
        edit={manage.edit}
        onClose={() => setEditing(false)}
      />
    </>
  )
}

/** Asks for a new close time. The question goes away when the order is open again. */
function ReopenButton({ reopen }: Pick<ManageBarProps['manage'], 'reopen'>) {
  const { t } = useTranslation('groupbuy')
  const [isAsking, setAsking] = useState(false)
  return (
    <>
      <Button
        label={t(reopen.isPending ? 'manage.bar.reopening' : 'manage.bar.reopen')}
        disabled={reopen.isPending}
        onPress={() => setAsking(true)}
      />
      <CloseTimePicker
        visible={isAsking}
        title={t('manage.reopenPickerTitle')}
        busy={reopen.isPending}
        onClose={() => setAsking(false)}
        onConfirm={(closeAt) => reopen.mutate(closeAt, { onSuccess: () => setAsking(false) })}
      />
    </>
  )
}

interface EditSheetProps {
  visible: boolean
  order: GroupOrderRecord
  edit: ManageBarProps['manage']['edit']
  onClose: () => void
}

function EditSheet({ visible, order, edit, onClose }: EditSheetProps) {
  const { t } = useTranslation('groupbuy')
  return (
    <Sheet visible={visible} onClose={onClose} title={t('manage.edit.title')}>
      <EditForm order={order} edit={edit} onClose={onClose} />
    </Sheet>
  )
}

/** Mounted each time the sheet opens. Fields that aren't changed follow the stored order. */
function EditForm({ order, edit, onClose }: Omit<EditSheetProps, 'visible'>) {
  const { t } = useTranslation(['groupbuy', 'common'])
  const [changes, setChanges] = useState<Partial<GroupOrderRecord>>({})
  const change = (fields: typeof changes) => setChanges((current) => ({ ...current, ...fields }))
  const edited = { ...order, ...changes }
  const closeAt = new Date(edited.close_at)
  // All fields are saved, so those that aren't changed must not come from an old cache.
  const isReading = useIsFetching({ queryKey: groupOrderKey(order.id) }) > 0
  const [isPicking, setPicking] = useState(false)
  return (
    <View className="gap-5 px-5">
      <Text className="text-sm text-muted">{t('manage.edit.note')}</Text>
      <Field label={t('shared.closeTime')}>
        <View className="overflow-hidden rounded-xl border border-line bg-muted/10">
          <ListRow
            title={stamp(closeAt.getTime(), 'YYYY-MM-DD HH:mm')}
            right={<Text className="text-sm font-semibold text-accent">{t('shared.select')}</Text>}
            onPress={() => setPicking(true)}
          />
        </View>
      </Field>
      <TextField
        label={t('shared.delivery')}
        placeholder={t('manage.edit.deliveryPlaceholder')}
        value={edited.expected_delivery ?? ''}
        onChangeText={(expected_delivery) => change({ expected_delivery })}
        maxLength={TEXT_MAX.delivery}
      />
      <TextField
        multiline
        label={t('manage.edit.descLabel')}
        placeholder={t('manage.edit.descPlaceholder')}
        value={edited.description ?? ''}
        onChangeText={(description) => change({ description })}
        maxLength={TEXT_MAX.description}
      />
      <View className="flex-row gap-3">
        <Button
          variant="secondary"
          className="flex-1"
          label={t('common:action.cancel')}
          onPress={onClose}
        />
        <Button
          className="flex-1"
          label={t(edit.isPending ? 'common:action.saving' : 'shared.saveDone')}
          loading={edit.isPending || isReading}
          onPress={() => edit.mutate(edited, { onSuccess: onClose })}
        />
      </View>
      <CloseTimePicker
        visible={isPicking}
        initial={closeAt}
        onClose={() => setPicking(false)}
        onConfirm={(date) => {
          change({ close_at: date.toISOString() })
          setPicking(false)
        }}
      />
    </View>
  )
}
