import { useState } from 'react'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { CatalogTagModal } from '@/components/core/CatalogTagModal'
import { ImageCropModal } from '@/components/core/ImageCropModal'
import { ReportModal } from '@/components/core/ReportModal'
import { Sheet } from '@/components/core/Sheet'
import { TextField } from '@/components/core/TextField'
import { confirmAction, showAlertActions } from '@/lib/core/alerts'
import type { CatalogTag } from '@/lib/core/categories/catalogSearch'
import { useGuestMode } from '@/lib/core/session/session'
import { toast } from '@/lib/core/toast'

import { Row, Section } from './Section'

const ACTIONS = ['編輯貼文', 'Share to a chat', 'リンクをコピー', 'Pin to profile', 'Archive']

const DRAWING = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="1600" height="1200" fill="#6c5ce7"><rect width="100%" height="100%" fill="#dcd6f7"/><circle cx="800" cy="600" r="400"/><path d="M0 0h200v200H0zM1400 1000h200v200h-200z"/></svg>',
)}`

export function Dialogs() {
  const [open, setOpen] = useState<'sheet' | 'report' | 'catalog' | 'crop' | null>(null)
  const [tags, setTags] = useState<CatalogTag[]>([])
  const { memberUid } = useGuestMode()
  const close = () => setOpen(null)

  const toggleTag = (item: CatalogTag) =>
    setTags((chosen) =>
      chosen.some(({ id }) => id === item.id)
        ? chosen.filter(({ id }) => id !== item.id)
        : [...chosen, item],
    )
  const showActions = (count: number) =>
    showAlertActions('貼文', 'What would you like to do with this post?', [
      ...ACTIONS.slice(0, count).map((text) => ({ text, onPress: () => toast(text, 'info') })),
      { text: '刪除', style: 'destructive', onPress: () => toast('刪除', 'error') },
      { text: '取消', style: 'cancel' },
    ])

  return (
    <Section title="Dialogs">
      <Row>
        <Button label="Sheet" variant="secondary" onPress={() => setOpen('sheet')} />
        <Button
          label="Report"
          variant="secondary"
          disabled={!memberUid}
          onPress={() => setOpen('report')}
        />
        <Button label="Catalog" variant="secondary" onPress={() => setOpen('catalog')} />
        <Button label="Crop" variant="secondary" onPress={() => setOpen('crop')} />
        <Button
          label="Confirm"
          variant="secondary"
          onPress={() =>
            confirmAction({
              title: '刪除這則貼文？',
              message: '刪除後無法復原。',
              destructive: true,
              onConfirm: () => toast('已刪除'),
            })
          }
        />
        <Button label="3 actions" variant="secondary" onPress={() => showActions(1)} />
        <Button label="7 actions" variant="secondary" onPress={() => showActions(5)} />
      </Row>
      <Row>
        <Button label="Toast" variant="secondary" onPress={() => toast('貼文已發布')} />
        <Button
          label="Error toast"
          variant="secondary"
          onPress={() =>
            toast('The photo could not be uploaded. Check your connection and try again.', 'error')
          }
        />
        <Button
          label="Info toast"
          variant="secondary"
          onPress={() => toast('画像は最大10枚まで追加できます', 'info')}
        />
      </Row>

      <Sheet
        visible={open === 'sheet'}
        onClose={close}
        title="新增到展示櫃"
        footer={<Button label="完成" onPress={close} />}
      >
        <View className="gap-4 px-5">
          <TextField label="名稱" placeholder="例如：書桌左側" />
          <Text className="text-base text-muted">
            {'Pull down, tap outside, or use the system back to close. '.repeat(3)}
          </Text>
        </View>
      </Sheet>
      <ReportModal visible={open === 'report'} targetType="post" targetId="kit" onClose={close} />
      <CatalogTagModal
        visible={open === 'catalog'}
        selected={tags}
        onToggle={toggleTag}
        onClose={close}
      />
      <ImageCropModal
        uri={open === 'crop' ? DRAWING : null}
        srcWidth={1600}
        srcHeight={1200}
        title="裁切"
        onDone={close}
        onCancel={close}
        onExit={close}
      />
    </Section>
  )
}
