import { useNavigation, useRoute } from 'expo-router'
import { StackActions } from 'expo-router/react-navigation'

/**
 * Returns a function that replaces the calling screen by another one, even if the member has moved
 * on, for instance during a long upload. It does nothing if the calling screen is closed, and just
 * closes that screen if the other one is right below. Takes the name of the route's file:
 * `market/index`.
 */
export function useReplaceScreen() {
  const navigation = useNavigation()
  const { key } = useRoute()
  return (name: string, params: Record<string, string> = {}) => {
    const state = navigation.getState()
    const index = state?.routes.findIndex((route) => route.key === key) ?? -1
    if (!state || index < 0) return
    const below = state.routes[index - 1]
    const shown = below?.params as Record<string, unknown> | undefined
    const isBelow =
      below?.name === name &&
      Object.entries(params).every(([param, value]) => shown?.[param] === value)
    const action = isBelow ? StackActions.pop() : StackActions.replace(name, params)
    navigation.dispatch({ ...action, source: key, target: state.key })
  }
}
