import type { ComponentProps } from 'react'
import { useTranslation } from 'react-i18next'

import { IconButton } from '@/components/core/IconButton'
import { TextField } from '@/components/core/TextField'

interface SearchFieldProps extends Omit<ComponentProps<typeof TextField>, 'icon' | 'right'> {
  value: string
  onChangeText: (text: string) => void
}

/** A search field with a clear button. */
export function SearchField(props: SearchFieldProps) {
  const { t } = useTranslation()
  return (
    <TextField
      icon="search"
      autoCapitalize="none"
      autoCorrect={false}
      returnKeyType="search"
      // The text becomes part of a request's URL, which must not get too long.
      maxLength={100}
      {...props}
      right={
        props.value !== '' && (
          <IconButton
            icon="close-circle"
            iconSize={18}
            iconClassName="text-muted"
            label={t('action.clear')}
            onPress={() => props.onChangeText('')}
            className="-mr-3"
          />
        )
      }
    />
  )
}
