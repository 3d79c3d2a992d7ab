import { fireEvent, render, screen } from '@testing-library/react-native'
import { Text } from 'react-native'

import { reportBackgroundFailure } from '@/lib/core/texts/errors'

import { AppErrorBoundary } from '@/components/shell/AppErrorBoundary'

jest.mock('@/lib/core/texts/errors', () => ({ reportBackgroundFailure: jest.fn() }))

let failure: Error | undefined
function Screen() {
  if (failure) throw failure
  return <Text>feed</Text>
}

test('a screen that fails is reported, and can be opened again', () => {
  jest.spyOn(console, 'error').mockImplementation()
  failure = new Error('broken')
  render(
    <AppErrorBoundary>
      <Screen />
    </AppErrorBoundary>,
  )
  expect(screen.queryByText('feed')).toBeNull()
  expect(reportBackgroundFailure).toHaveBeenCalledWith(
    failure,
    expect.stringContaining('AppErrorBoundary caught render error: '),
  )
  failure = undefined
  fireEvent.press(screen.getByRole('button'))
  expect(screen.getByText('feed')).toBeVisible()
})
