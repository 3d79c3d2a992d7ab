import type { Ref } from 'react'
import { useTranslation } from 'react-i18next'
import { Pressable, View } from 'react-native'

import type { SyncPanelState } from '@/components/cabinet/syncPanelState'
import { Icon, type IconName } from '@/components/core/Icon'
import type { CabinetSyncPhase, CabinetSyncView } from '@/lib/cabinet/sync/status'

const ICONS: Partial<Record<CabinetSyncPhase, IconName>> = {
  synced: 'cloud-done-outline',
  pending: 'cloud-upload-outline',
  syncing: 'cloud-upload-outline',
  opening: 'cloud-upload-outline',
  offline: 'cloud-offline-outline',
}

function syncIconFor(status: CabinetSyncPhase, needsAttention: boolean): IconName {
  if (needsAttention) return 'warning-outline'
  return ICONS[status] ?? (status.startsWith('preview_') ? 'eye-outline' : 'cloud-outline')
}

export const noticeOf = ({ readOnlyReason }: CabinetSyncView) =>
  readOnlyReason ? 'cabinetLab.sync.previewNotice' : 'cabinetLab.sync.notice'

interface SyncButtonProps {
  ref: Ref<View>
  panel: SyncPanelState
  view: CabinetSyncView
  onPress: () => void
}

/** Shows the room's sync status and opens the sync panel. */
export function SyncButton({ ref, panel, view, onPress }: SyncButtonProps) {
  const { t } = useTranslation('collection')
  const { needsAttention, hasActions, isOpen } = panel
  const hint = t(noticeOf(view))
  return (
    <Pressable
      ref={ref}
      accessibilityRole="button"
      accessibilityLabel={t(`cabinetLab.sync.states.${view.status}`)}
      accessibilityHint={hasActions ? `${hint} ${t('cabinetLab.sync.actionsAvailable')}` : hint}
      accessibilityState={{ expanded: isOpen }}
      onPress={onPress}
      className="h-11 w-11 items-center justify-center rounded-full active:bg-muted/15"
    >
      <Icon
        name={syncIconFor(view.status, needsAttention)}
        size={24}
        className={needsAttention ? 'text-danger' : 'text-ink'}
      />
      {(needsAttention || hasActions) && (
        <View
          className={`absolute right-2 top-2 h-2 w-2 rounded-full ${needsAttention ? 'bg-danger' : 'bg-accent'}`}
        />
      )}
    </Pressable>
  )
}
