import { useState } from 'react'
import { useTranslation } from 'react-i18next'

import { TextDialog } from '@/components/core/TextDialog'
import { SHELF_NAME_MAX, useCreateShelf, type PostShelfRecord } from '@/lib/post/shelves'

interface NewShelfModalProps {
  visible: boolean
  ownerId: string | undefined
  placeholder: string
  /** The button's label. */
  confirm: string
  onCreated?: (shelf: PostShelfRecord) => void
  onClose: () => void
}

/** Asks for the name of a new shelf, and creates the shelf. */
export function NewShelfModal({ ownerId, onCreated, onClose, ...dialog }: NewShelfModalProps) {
  const { t } = useTranslation('compose')
  const { createShelf, isCreating } = useCreateShelf(ownerId)
  /** The typed name, kept while the dialog is closed: it opens with this name again. */
  const [name, setName] = useState('')
  return (
    <TextDialog
      {...dialog}
      title={t('shelfModal.title')}
      initial={name}
      maxLength={SHELF_NAME_MAX}
      busy={isCreating}
      onSubmit={(text) =>
        createShelf(text, (shelf) => {
          setName('')
          onCreated?.(shelf)
          onClose()
        })
      }
      onClose={(text) => {
        setName(text)
        onClose()
      }}
    />
  )
}
