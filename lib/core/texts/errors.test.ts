import {
  isAalRequiredError,
  rawErrorMessage,
  reportBackgroundFailure,
  ruleMessage,
  setFailureReporter,
  UserFacingError,
  userMessage,
  userMessageWithRule,
} from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

const AAL_MESSAGE = '需完成兩步驟驗證（AAL2）才能執行此操作'

beforeEach(() => i18n.changeLanguage('en'))

test.each([
  [new Error('a'), 'a'],
  [{ message: 7 }, '7'],
  ['text', 'text'],
  [{ code: 'x' }, ''],
  [null, ''],
  [42, ''],
])('the message of %j', (value, message) => expect(rawErrorMessage(value)).toBe(message))

test.each([
  ['captcha failed, network down', 'captcha'],
  ['DATABASE ERROR, CODE:P0001', 'uploadLimitReached'],
  ['database error, code:\n P0001 (quota)', 'uploadLimitReached'],
  ['rate limit', 'rateLimited'],
  ['Rate-Limit exceeded', 'rateLimited'],
  ['ratelimit', 'rateLimited'],
  ['操作太頻繁', 'rateLimited'],
  ['is_blocked', 'blocked'],
  ['violates a policy.', 'forbidden'],
  ['market_post_gate', 'forbidden'],
  ['violates unique constraint', 'duplicate'],
  ['invalid JWT', 'sessionInvalid'],
  ['"exp" claim timestamp check failed', 'sessionInvalid'],
  ['邀請碼無效或已過期', 'sessionInvalid'],
  ['Network request failed', 'network'],
  ['rate  limit', 'generic'],
  ['policy_name', 'generic'],
  ['', 'generic'],
] as const)('"%s" is shown as %s', (message, key) =>
  expect(userMessage(new Error(message))).toBe(i18n.t(`errors:${key}`)),
)

test('an error code counts only if the message contains it', () => {
  const record = { code: '23505', message: 'no luck' }
  expect(userMessage(record, 'Not saved')).toBe('Not saved')
  expect(userMessage(record, '')).toBe('')
  expect(userMessage(record, null)).toBe(i18n.t('errors:generic'))
})

test('a message written for the user shows as it is', () => {
  expect(userMessage(new UserFacingError('network of friends'), 'x')).toBe('network of friends')
  expect(userMessage(new UserFacingError(''), 'x')).toBe('x')
})

test('a missing second factor takes precedence over other rules', () => {
  const refusal = { code: '42501', message: AAL_MESSAGE }
  expect(isAalRequiredError(refusal)).toBe(true)
  expect(isAalRequiredError({ ...refusal, message: 'needs aal2' })).toBe(false)
  expect(userMessage(refusal)).toBe(i18n.t('errors:aalRequired'))

  const rule = { code: 'P0001', message: ` ${AAL_MESSAGE} ` }
  expect(userMessage(rule, 'x')).toBe('x')
  expect(userMessageWithRule(rule)).toBe('Two-step Verification (AAL2) is required to do this.')
})

test('the message of an unknown business rule is shown unchanged', () => {
  const rule = { code: 'P0001', message: '\u3000今天不行\n' }
  expect(userMessageWithRule(rule)).toBe('今天不行')
})

test.each([
  ['a plain text', '群組人數已滿'],
  ['another code', { code: 'P0002', message: '群組人數已滿' }],
  ['an overlong message', { code: 'P0001', message: '滿'.repeat(201) }],
  ['English', { code: 'P0001', message: 'group full' }],
  ['an identifier', { code: 'P0001', message: '缺少 p_verb' }],
  ['blanks', { code: 'P0001', message: ' \u3000 ' }],
])('%s is not a rule message', (_name, value) => expect(ruleMessage(value)).toBeNull())

test('a background failure reaches the console and the crash reporter, never its caller', () => {
  const warn = jest.spyOn(console, 'warn').mockImplementation()
  const reporter = jest.fn(() => {
    throw new Error('reporter is down')
  })
  setFailureReporter(reporter)
  const failure = new Error('lost')

  expect(() => reportBackgroundFailure(failure, 'here', 'warning')).not.toThrow()
  expect(warn).toHaveBeenCalledWith('here', failure)
  expect(reporter).toHaveBeenCalledWith(failure, 'here', 'warning')

  setFailureReporter(undefined)
  warn.mockRestore()
})
