import AsyncStorage from '@react-native-async-storage/async-storage'
import { fireEvent, render, screen, waitFor } from '@testing-library/react-native'
import { Alert } from 'react-native'

import { i18n } from '@/lib/core/texts/i18n'

import { LanguageSwitcher } from '@/components/core/LanguageSwitcher'

test('a new language applies at once, and a failed save is reported in it', async () => {
  jest.spyOn(console, 'warn').mockImplementation()
  const alert = jest.spyOn(Alert, 'alert').mockImplementation()
  render(<LanguageSwitcher />)
  expect(screen.getByRole('radio', { selected: true })).toHaveTextContent('繁體中文')

  fireEvent.press(screen.getByText('日本語'))
  await waitFor(() =>
    expect(screen.getByRole('radio', { selected: true })).toHaveTextContent('日本語'),
  )
  expect(alert).not.toHaveBeenCalled()

  jest.mocked(AsyncStorage.setItem).mockRejectedValueOnce(new Error('full'))
  fireEvent.press(screen.getByText('English'))
  await waitFor(() =>
    expect(alert).toHaveBeenCalledWith(
      'Language／語言',
      i18n.getFixedT('en', 'settings')('language.saveFailed'),
    ),
  )
})
