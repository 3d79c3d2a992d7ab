import type { PropsWithChildren, ReactNode } from 'react'

import { Avatar } from '@/components/core/Avatar'
import { ListRow } from '@/components/core/ListRow'
import { useLiveText } from '@/lib/core/texts/liveText'
import { personName, type PersonNames } from '@/lib/core/texts/people'

interface PersonRowProps extends PropsWithChildren {
  /** The member's id, which picks the colour behind the initial. */
  id: string
  /** Null for a deleted account. */
  profile: (PersonNames & { avatar_url?: string | null }) | null | undefined
  /** Shown as the name of an account that has none. */
  fallback?: string
  /** Added to the name, for instance to mark the member's own row. */
  mark?: string
  /** Replaces the handle below the name. Null shows neither. */
  subtitle?: string | null
  /** Lets the subtitle take several lines: for the app's own texts, not for those of members. */
  wraps?: boolean
  /** The avatar's diameter. */
  size?: number
  /** In front of the avatar: a rank. */
  left?: ReactNode
  right?: ReactNode
  onPress?: () => void
  /** Makes the row a checkbox, and tells whether it is checked. */
  checked?: boolean
  disabled?: boolean
  divider?: boolean
}

/** A member in a list; `children` are further lines below the handle. */
export function PersonRow({
  id,
  profile,
  fallback,
  mark = '',
  subtitle = profile?.username && `@${profile.username}`,
  wraps = false,
  size = 44,
  left,
  ...row
}: PersonRowProps) {
  const nameOf = useLiveText(personName)
  return (
    <ListRow
      {...row}
      oneLine={wraps ? 'title' : true}
      title={nameOf(profile, fallback) + mark}
      subtitle={subtitle}
      left={
        <>
          {left}
          <Avatar
            size={size}
            path={profile?.avatar_url}
            name={profile?.display_name || profile?.username}
            seed={id}
            kind={profile ? 'user' : 'deleted'}
          />
        </>
      }
    />
  )
}
