import { fireEvent, render, screen } from '@testing-library/react-native'

import { SubmitButton } from '@/components/core/SubmitButton'
import { i18n } from '@/lib/core/texts/i18n'

beforeAll(() => i18n.changeLanguage('en'))

const MISSING = 'Still missing: a photo'

test.each([
  ['ready to send', {}, 'List', true],
  [
    'being sent, even while photos are processed',
    { busy: true, picking: true, progress: 'Photo 1/3…' },
    'Photo 1/3…',
    false,
  ],
  ['being sent, without a progress text', { busy: true }, 'Saving…', false],
  ['while photos are processed', { picking: true }, 'Processing photos…', false],
  ['while something is missing', { missing: MISSING }, 'List', false],
])('%s', (_, state, label, sends) => {
  const onPress = jest.fn()
  render(<SubmitButton label="List" busy={false} onPress={onPress} {...state} />)
  fireEvent.press(screen.getByRole('button', { name: label }))
  expect(onPress).toHaveBeenCalledTimes(sends ? 1 : 0)
})

test('missing fields are not mentioned while the form is being sent', () => {
  const form = { label: 'List', onPress: jest.fn(), missing: MISSING }
  render(<SubmitButton {...form} busy={false} />)
  expect(screen.getByText(MISSING)).toBeTruthy()
  screen.rerender(<SubmitButton {...form} busy />)
  expect(screen.queryByText(MISSING)).toBeNull()
})
