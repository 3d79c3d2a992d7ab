import { FlashList } from '@shopify/flash-list'
import { useState, type ReactElement } from 'react'
import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { EmptyState } from '@/components/core/EmptyState'
import { Icon } from '@/components/core/Icon'
import { ListFailed } from '@/components/core/lists/ListFailed'
import { RowCell } from '@/components/core/lists/RowCell'
import { PersonRow } from '@/components/core/PersonRow'
import { SearchField } from '@/components/core/SearchField'
import { Spinner } from '@/components/core/Spinner'
import { useDebouncedValue } from '@/lib/core/forms/debouncedValue'
import { listView } from '@/lib/core/lists/pagedList'
import { useFollowedMembers } from '@/lib/profile/memberSearch'

interface MemberPickerProps {
  selected: ReadonlySet<string>
  onToggle: (id: string) => void
  /** Members to leave out, for instance because they are in the group already. */
  excludeIds?: ReadonlySet<string>
  /** Shown above the search field, and scrolls with the list: for instance the group's name. */
  header?: ReactElement
}

/** Selects people from those whom the member follows. Fills its parent. */
export function MemberPicker({ selected, onToggle, excludeIds, header }: MemberPickerProps) {
  const { t } = useTranslation(['groups', 'common'])
  const [search, setSearch] = useState('')
  const query = useFollowedMembers(useDebouncedValue(search.trim()))
  const members = query.data?.filter(({ id }) => !excludeIds?.has(id))
  const nobody = search ? 'NoMatch' : 'None'
  return (
    <View className="min-h-0 flex-1">
      <FlashList
        data={members}
        extraData={selected}
        CellRendererComponent={RowCell}
        keyExtractor={({ id }) => id}
        keyboardShouldPersistTaps="handled"
        keyboardDismissMode="on-drag"
        contentContainerStyle={{ paddingBottom: 16 }}
        ListHeaderComponent={
          <>
            {header}
            <View className="px-4 py-3">
              <SearchField
                value={search}
                onChangeText={setSearch}
                placeholder={t('picker.searchPlaceholder')}
                returnKeyType="done"
              />
            </View>
          </>
        }
        ListEmptyComponent={
          members ? (
            <EmptyState
              title={t(`picker.empty${nobody}Title`)}
              hint={t(`picker.empty${nobody}Hint`)}
            />
          ) : listView(query) === 'failed' ? (
            <ListFailed title={t('common:error.networkRetry')} query={query} />
          ) : (
            <Spinner fill />
          )
        }
        renderItem={({ item }) => {
          const isSelected = selected.has(item.id)
          return (
            <PersonRow
              id={item.id}
              profile={item}
              size={40}
              onPress={() => onToggle(item.id)}
              checked={isSelected}
              right={
                <Icon
                  name={isSelected ? 'checkmark-circle' : 'ellipse-outline'}
                  size={24}
                  className={isSelected ? 'text-accent' : 'text-tabInactive'}
                />
              }
            />
          )
        }}
      />
    </View>
  )
}
