import { Alert, AppState, type AppStateStatus } from 'react-native'

import { tapGuard } from '@/lib/core/screens/tapOnce'
import { keepAlerts } from '@/lib/shell/keptAlerts'

interface Dialog {
  title: string
  answer: (action: 'buttonClicked' | 'dismissed', button?: number) => void
}
let shown: Dialog | undefined

/** Android's dialogs: one at a time, and none that is opened in the background. */
const mockDialogs = {
  getConstants: () => ({
    buttonClicked: 'buttonClicked',
    dismissed: 'dismissed',
    buttonPositive: -1,
    buttonNegative: -2,
    buttonNeutral: -3,
  }),
  showAlert({ title }: { title: string }, _fail: unknown, answer: Dialog['answer']) {
    if (AppState.currentState === 'background') return
    const replaced = shown
    shown = { title, answer }
    replaced?.answer('dismissed')
  },
}
jest.mock('react-native/Libraries/NativeModules/specs/NativeDialogManagerAndroid', () => ({
  default: mockDialogs,
}))
keepAlerts()

const settle = () => new Promise((done) => setTimeout(done))
async function close(...answer: Parameters<Dialog['answer']>) {
  const closed = shown!
  shown = undefined
  closed.answer(...answer)
  await settle()
}
const accept = () => close('buttonClicked', -1)

const answers: string[] = []
const ask = (title: string) =>
  Alert.alert(
    title,
    undefined,
    [{ text: 'No' }, { text: 'Yes', onPress: () => answers.push(`${title} yes`) }],
    { cancelable: true, onDismiss: () => answers.push(`${title} left`) },
  )
beforeEach(() => void answers.splice(0))
afterEach(() => expect(shown).toBeUndefined())

test('an alert that a newer one replaces comes back, and takes its answer then', async () => {
  ask('Delete?')
  await settle()
  Alert.alert('Offline')
  await settle()
  expect(shown?.title).toBe('Offline')
  await accept()
  expect(shown?.title).toBe('Delete?')
  expect(answers).toEqual([])
  await accept()
  expect(answers).toEqual(['Delete? yes'])
})

test('what an answer raises comes before an alert that was replaced', async () => {
  Alert.alert('Not sent')
  Alert.alert('Again?', undefined, [{ onPress: () => ask('Sure?') }])
  await settle()
  await accept()
  expect(shown?.title).toBe('Sure?')
  await close('dismissed')
  expect(answers).toEqual(['Sure? left'])
  expect(shown?.title).toBe('Not sent')
  await accept()
})

test('the same failure of several requests has to be read only once', async () => {
  const show = jest.spyOn(mockDialogs, 'showAlert')
  for (let i = 0; i < 3; i++) Alert.alert('Offline', 'Try again later')
  await settle()
  // On a phone, dialogs that open at once lie on top of each other.
  expect(show).toHaveBeenCalledTimes(1)
  await accept()
})

async function become(state: AppStateStatus) {
  AppState.currentState = state
  jest.mocked(AppState.addEventListener).mock.calls.forEach(([, tell]) => tell(state))
  await settle()
}

test('an alert that the phone closes in the background comes back', async () => {
  ask('Delete?')
  await settle()
  await become('background')
  await close('dismissed')
  await become('active')
  expect(answers).toEqual([])
  await accept()
  expect(answers).toEqual(['Delete? yes'])
})

test('alerts that are raised in the background show on return', async () => {
  await become('background')
  Alert.alert('Photo not sent')
  Alert.alert('Not saved')
  await settle()
  expect(shown).toBeUndefined()
  await become('active')
  expect(shown?.title).toBe('Not saved')
  await accept()
  expect(shown?.title).toBe('Photo not sent')
  await accept()
})

test('the second half of a double tap does not answer the alert that comes back', async () => {
  const now = jest.spyOn(Date, 'now').mockReturnValue(0)
  tapGuard.onTouchStart({ nativeEvent: { timestamp: 0, changedTouches: [{ pageX: 0, pageY: 0 }] } })
  now.mockReturnValue(1000)
  ask('Delete?')
  Alert.alert('Offline')
  await settle()
  await accept()
  await accept()
  expect(shown?.title).toBe('Delete?')
  expect(answers).toEqual([])
  now.mockReturnValue(1500)
  await accept()
  expect(answers).toEqual(['Delete? yes'])
})
