import type { PropsWithChildren } from 'react'
import { Text } from 'react-native'

import { Card } from '@/components/core/Card'
import { PersonRow } from '@/components/core/PersonRow'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import type { PersonNames } from '@/lib/core/texts/people'

interface TraderCardProps extends PropsWithChildren {
  /** Null once the account is gone. */
  id: string | null
  profile: (PersonNames & { avatar_url?: string | null }) | null
  fallback?: string
  subtitle: string
  /** The label that says that a tap opens the profile. */
  action: string
}

/** Who offers or looks for something; `children` are further lines below the subtitle. */
export function TraderCard({ id, profile, fallback, subtitle, action, children }: TraderCardProps) {
  const push = useGuardedPush()
  return (
    <Card className="">
      <PersonRow
        id={id ?? ''}
        profile={profile}
        fallback={fallback}
        subtitle={subtitle}
        wraps
        size={40}
        right={
          !!id && (
            // Leaves at least half of a narrow screen to the name.
            <Text className="max-w-[49%] text-right text-sm font-semibold text-accent">
              {action}
            </Text>
          )
        }
        onPress={id ? () => push({ pathname: '/user/[id]', params: { id } }) : undefined}
      >
        {children}
      </PersonRow>
    </Card>
  )
}
