import { useState } from 'react'
import { Pressable, Text, View } from 'react-native'

import { CatalogTagModal } from '@/components/core/CatalogTagModal'
import { Field } from '@/components/core/Field'
import type { CatalogTag } from '@/lib/core/categories/catalogSearch'

interface CatalogLinkProps {
  item: CatalogTag | null
  onChange: (item: CatalogTag | null) => void
  label?: string
  /** What the row says while there is no item. */
  placeholder: string
  /** Labels of the button at the end of the row: it opens the search, or removes the item. */
  choose: string
  clear: string
}

/** A form field that links an offer or a wanted post to a product of the shared catalog. */
export function CatalogLink({
  item,
  onChange,
  label,
  placeholder,
  choose,
  clear,
}: CatalogLinkProps) {
  const [isOpen, setIsOpen] = useState(false)
  const action = item ? clear : choose
  const openSearch = () => setIsOpen(true)
  return (
    <Field label={label}>
      <View className="min-h-12 flex-row items-center rounded-xl border border-line bg-muted/10">
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={[label, item?.name ?? placeholder].filter(Boolean).join(', ')}
          onPress={openSearch}
          className="min-h-12 min-w-0 flex-1 justify-center py-2 pl-3.5 active:opacity-60"
        >
          <Text numberOfLines={1} className={`text-base ${item ? 'text-ink' : 'text-muted'}`}>
            {item?.name ?? placeholder}
          </Text>
        </Pressable>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={action}
          onPress={item ? () => onChange(null) : openSearch}
          className="min-h-12 justify-center px-3.5 active:opacity-60"
        >
          <Text className="text-sm font-semibold text-accent">{action}</Text>
        </Pressable>
      </View>
      <CatalogTagModal
        visible={isOpen}
        selected={item ? [item] : []}
        onToggle={(chosen) => {
          onChange(chosen)
          setIsOpen(false)
        }}
        onClose={() => setIsOpen(false)}
      />
    </Field>
  )
}
