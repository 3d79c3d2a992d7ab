import type { PropsWithChildren, ReactNode } from 'react'

import { Avatar } from '@/components/core/Avatar'
import { ListRow } from '@/components/core/ListRow'
import { useLiveText } from '@/lib/core/texts/liveText'
import { personName, type PersonNames } from '@/lib/core/texts/people'

interface PersonRowProps extends PropsWithChildren {
  /** The member's id, which picks the colour of the letter. */
  id: string
  /** Null for an account that is gone. */
  profile: (PersonNames & { avatar_url?: string | null }) | null | undefined
  /** What an account without a name is called here. */
  fallback?: string
  /** Follows the name: whose row it is. */
  mark?: string
  /** In place of the handle; null for none. */
  subtitle?: string | null
  /** It is a sentence rather than somebody's words, and may take several lines. */
  wraps?: boolean
  /** The avatar's diameter. */
  size?: number
  /** In front of the avatar: a rank. */
  left?: ReactNode
  right?: ReactNode
  onPress?: () => void
  /** For rows that are ticked. */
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
