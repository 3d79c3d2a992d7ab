import { Text } from 'react-native'

interface HandleProps {
  username: string | null | undefined
  className?: string
}

export function Handle({ username, className = '' }: HandleProps) {
  if (!username) return null
  return (
    <Text numberOfLines={1} className={`text-xs text-muted ${className}`}>
      {`@${username}`}
    </Text>
  )
}
