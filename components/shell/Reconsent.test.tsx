import { act, fireEvent, render, screen } from '@testing-library/react-native'
import { Alert } from 'react-native'

import { Reconsent } from '@/components/shell/Reconsent'
import { SocialPromotionSettings } from '@/components/shell/SocialPromotionSettings'
import { TOS_VERSION } from '@/lib/core/addresses'
import { useSessionStore } from '@/lib/core/session/session'
import { i18n } from '@/lib/core/texts/i18n'
import { beginAs, people, profileOf } from '@/lib/shell/fixture/members'
import { operationOf } from '@/lib/shell/fixture/operation'

jest.mock('@/lib/core/backend/supabase', () => ({ supabase: {} }))
jest.mock('@/lib/core/session/signOut', () => ({}))
let mockWork: ReturnType<typeof operationOf>
jest.mock('@/lib/core/session/authOperation', () => ({
  useAuthOperation: () => () => mockWork.operation,
}))

const alert = jest.spyOn(Alert, 'alert').mockImplementation()
const t = i18n.getFixedT(i18n.language, 'auth')

beforeEach(() => {
  jest.clearAllMocks()
  mockWork = operationOf('mei')
  mockWork.answers.get_my_profile = { data: profileOf('mei') }
  permission(false)
  beginAs(people.memberWithOldTerms)
})

const permission = (enabled: boolean) => {
  mockWork.answers.get_my_social_promotion_consent = { data: { enabled } }
}
const open = async (page = <Reconsent />) => {
  render(page)
  await act(() => new Promise((resolve) => setTimeout(resolve)))
}
const button = (name: string) => screen.getByRole('button', { name })
const press = (name: string) => act(async () => fireEvent.press(button(name)))
const tick = (name: string) => fireEvent.press(screen.getByRole('checkbox', { name }))
const callsOf = (name: string) => mockWork.calls.filter((call) => call[0] === name)

test.each([true, false])('the new terms are accepted, promotion allowed: %s', async (promotion) => {
  await open()
  expect(screen.queryByText(t('socialPromotion.settingsTitle'))).toBeNull()
  expect(button(t('reconsent.accept'))).toBeDisabled()
  tick(t('onboarding.minimal.consentLabel'))
  if (promotion) tick(t('socialPromotion.affirmation'))
  await press(t('reconsent.accept'))
  expect(callsOf('accept_terms_with_consent')).toEqual([
    [
      'accept_terms_with_consent',
      { p_version: TOS_VERSION, p_social_promotion: promotion, p_adult_confirmed: promotion },
    ],
  ])
  expect(useSessionStore.getState().profile?.tos_version).toBe(TOS_VERSION)
})

test('if it is unclear whether the agreement was recorded, the member stays here', async () => {
  mockWork.answers.get_my_profile = { data: profileOf('ken') }
  await open()
  tick(t('onboarding.minimal.consentLabel'))
  await press(t('reconsent.accept'))
  expect(alert).toHaveBeenCalledWith(expect.any(String), t('recordFailed'))
  expect(useSessionStore.getState().profile).toMatchObject({ id: 'mei', tos_version: '2020-01-01' })
  expect(button(t('reconsent.accept'))).toBeEnabled()
})

test('a version of the terms that is not in force any more is named as the reason', async () => {
  const message = `無效或未啟用的條款版本：${TOS_VERSION}`
  mockWork.answers.accept_terms_with_consent = { error: { code: 'P0001', message } }
  await open()
  tick(t('onboarding.minimal.consentLabel'))
  await press(t('reconsent.accept'))
  expect(alert).toHaveBeenCalledWith(expect.any(String), message)
})

test('an existing permission can be withdrawn here, which also unticks the new one', async () => {
  permission(true)
  await open()
  tick(t('socialPromotion.affirmation'))
  await press(t('socialPromotion.withdraw'))
  expect(callsOf('set_social_promotion_consent')[0]?.[1]).toMatchObject({ p_enabled: false })
  expect(screen.queryByText(t('socialPromotion.settingsTitle'))).toBeNull()
  expect(screen.getByRole('checkbox', { name: t('socialPromotion.affirmation') })).not.toBeChecked()
})

test('in the settings, only adults can grant the permission', async () => {
  await open(<SocialPromotionSettings />)
  screen.getByText(t('socialPromotion.disabled'))
  expect(button(t('socialPromotion.enable'))).toBeDisabled()
  tick(t('socialPromotion.affirmation'))
  mockWork.answers.set_social_promotion_consent = { error: { message: 'boom' } }
  await press(t('socialPromotion.enable'))
  expect(alert).toHaveBeenCalledTimes(1)

  mockWork.answers.set_social_promotion_consent = {}
  await press(t('socialPromotion.enable'))
  expect(callsOf('set_social_promotion_consent')[1]?.[1]).toEqual({
    p_version: TOS_VERSION,
    p_enabled: true,
    p_adult_confirmed: true,
  })
  screen.getByText(t('socialPromotion.enabled'))
})

test.each([
  ['an error', { error: { message: 'offline' } }],
  ['an invalid response', { data: { enabled: 'yes' } }],
])('%s instead of the permission offers a retry', async (_name, answer) => {
  mockWork.answers.get_my_social_promotion_consent = answer
  await open(<SocialPromotionSettings />)
  permission(true)
  await press(t('socialPromotion.retry'))
  screen.getByText(t('socialPromotion.enabled'))
})
