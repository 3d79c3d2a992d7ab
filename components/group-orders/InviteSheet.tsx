import { Button } from '@/components/core/Button'
import { Sheet } from '@/components/core/Sheet'
import { MemberPicker } from '@/components/profile/MemberPicker'

interface InviteSheetProps {
  visible: boolean
  title: string
  chosen: ReadonlySet<string>
  onChange: (chosen: ReadonlySet<string>) => void
  onClose: () => void
  action: { label: string; disabled?: boolean; onPress: () => void }
}

/** Chooses members for a private order. */
export function InviteSheet({
  visible,
  title,
  chosen,
  onChange,
  onClose,
  action,
}: InviteSheetProps) {
  const toggle = (id: string) => {
    const next = new Set(chosen)
    if (!next.delete(id)) next.add(id)
    onChange(next)
  }
  return (
    <Sheet tall visible={visible} title={title} onClose={onClose} footer={<Button {...action} />}>
      <MemberPicker selected={chosen} onToggle={toggle} />
    </Sheet>
  )
}
