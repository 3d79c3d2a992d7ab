import { peekReturnTo, takeReturnTo } from '@/lib/shell/returnPath'
import { redirectSystemPath } from '@/routes/+native-intent'

test.each([
  'tandrelix://expo-sharing',
  'TANDRELIX://Expo-Sharing/?items=2',
  ' tandrelix://expo-sharing#a\nb ',
])('%s opens what was shared, also after a sign-in', (path) => {
  expect(redirectSystemPath({ path })).toBe('/share-incoming')
  expect(takeReturnTo()).toBe('/share-incoming')
})

test.each([
  'tandrelix://expo-sharing-x',
  'tandrelix://expo-sharing/x',
  'https://expo-sharing',
  'tandrelix://post/1',
])('%s stays as it is', (path) => {
  expect(redirectSystemPath({ path })).toBe(path)
  expect(peekReturnTo()).toBeNull()
})
