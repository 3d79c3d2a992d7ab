import { useMutation, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Alert } from 'react-native'

import type { Tables } from '@/lib/core/database.types'
import { showFailure } from '@/lib/core/alerts'
import { UserFacingError } from '@/lib/core/errors'
import { i18n } from '@/lib/core/i18n'
import { queryClient } from '@/lib/core/queryClient'
import { isDuplicate } from '@/lib/core/refusals'
import { requireMember } from '@/lib/core/session'
import { supabase } from '@/lib/core/supabase'

/** A named row of a member's own posts on the profile. */
export type PostShelfRecord = Pick<
  Tables<'post_shelves'>,
  'id' | 'owner_id' | 'name' | 'sort_order'
>

export const SHELVES_MAX = 20
export const SHELF_NAME_MAX = 30

export const postShelvesKey = (ownerId: string | undefined) => ['post-shelves', ownerId]

async function fetchPostShelves(ownerId: string): Promise<PostShelfRecord[]> {
  const { data } = await supabase
    .from('post_shelves')
    .select('id, owner_id, name, sort_order')
    .eq('owner_id', ownerId)
    .order('sort_order')
    .order('created_at')
    .throwOnError()
  return data
}

export const usePostShelves = (ownerId: string | undefined) =>
  useQuery({
    queryKey: postShelvesKey(ownerId),
    queryFn: () => fetchPostShelves(ownerId!),
    enabled: !!ownerId,
  })

async function createShelf(
  ownerId: string,
  name: string,
  known: readonly PostShelfRecord[] | undefined,
): Promise<PostShelfRecord> {
  const { data, error } = await supabase
    .from('post_shelves')
    .insert({ owner_id: ownerId, name, sort_order: known?.length ?? 0 })
    .select('id, owner_id, name, sort_order')
    .single()
  if (!error) return data
  if (!isDuplicate(error)) throw error
  // A phone repeats a call whose answer got lost, and the repeat is refused: the shelf is there.
  const isNamed = (shelf: PostShelfRecord) => shelf.name === name
  const made = known?.every((shelf) => !isNamed(shelf))
    ? (await fetchPostShelves(ownerId)).find(isNamed)
    : undefined
  if (!made) throw new UserFacingError(i18n.t('compose:shelf.duplicate'))
  return made
}

/** Adds a shelf to the member's own; a failure is shown. */
export function useCreateShelf(ownerId: string | undefined) {
  const queryKey = postShelvesKey(ownerId)
  const knownShelves = () => queryClient.getQueryData<PostShelfRecord[]>(queryKey)
  const { mutate, isPending } = useMutation({
    mutationFn: async (name: string) => createShelf(requireMember(ownerId), name, knownShelves()),
    onSuccess: (shelf) => {
      queryClient.setQueryData<PostShelfRecord[]>(
        queryKey,
        (shelves) => shelves && [...shelves.filter(({ id }) => id !== shelf.id), shelf],
      )
      void queryClient.invalidateQueries({ queryKey })
    },
    onError: (error) => showFailure(i18n.t('compose:shelf.createFailed'), error),
  })
  return {
    isCreating: isPending,
    createShelf: (name: string, onCreated: (shelf: PostShelfRecord) => void) => {
      if (isPending || !name.trim()) return
      if ((knownShelves()?.length ?? 0) >= SHELVES_MAX) {
        return Alert.alert(i18n.t('compose:shelf.limitTitle'), i18n.t('compose:shelf.limitBody'))
      }
      mutate(name.trim(), { onSuccess: onCreated })
    },
  }
}

/** The shelves that a new post goes on. Ids of shelves that are gone count as not chosen. */
export function useShelfChoice(ownerId: string | undefined) {
  const { data: shelves, isError, refetch } = usePostShelves(ownerId)
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set())
  return {
    shelves: shelves ?? [],
    shelvesReady: !!shelves,
    shelvesError: isError && !shelves,
    refetchShelves: refetch,
    shelfSel: shelves
      ? new Set(shelves.map(({ id }) => id).filter((id) => chosen.has(id)))
      : chosen,
    setShelfSel: setChosen,
    toggleShelf: (id: string) =>
      setChosen((ids) =>
        ids.has(id) ? new Set([...ids].filter((other) => other !== id)) : new Set([...ids, id]),
      ),
  }
}
