/** @jest-environment <rootDir>/dev/testing/backendEnvironment.js */
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
// The package's default build is an ES module, which Jest does not load.
import { Secret, TOTP } from 'otpauth/dist/otpauth.umd.js'

import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'

/**
 * Goes along with password sign-ins and requests for a code. Without it, a request for a code
 * fails with `captcha_failed`, as a test below shows.
 */
const CAPTCHA = { captchaToken: 'preview-captcha-test' }
const PASSWORD = 'correct horse'

/**
 * Shared by all tests of this file, and not reset between them. Each test therefore uses email
 * addresses of its own.
 */
let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend([
    '--memory',
    '--no-seed',
    '--sql',
    'dev/backend/auth/fixture/schema.sql',
  ])
}, START_TIMEOUT)
afterAll(() => backend.close())

/**
 * Every call makes a client that keeps its session to itself, like a separate device. Tokens are
 * refreshed only when a test asks for it, which the refresh tests rely on. The PKCE flow ties a
 * provider sign-in to the client that began it.
 */
const connect = (key = backend.anonKey): SupabaseClient =>
  createClient(backend.url, key, {
    auth: { persistSession: false, autoRefreshToken: false, flowType: 'pkce' },
    realtime: { transport: WebSocket },
  })

/**
 * Needs the service key, since the admin routes refuse other roles. The address is confirmed at
 * once, so no mailed code is involved.
 */
async function newAccount(email: string) {
  const account = { email, password: PASSWORD, email_confirm: true }
  const { error } = await connect(backend.serviceKey).auth.admin.createUser(account)
  if (error) throw error
}

/**
 * Signs in with a new client each time, so two calls for one address give two independent
 * sessions.
 */
async function signIn(email: string) {
  const client = connect()
  const { data, error } = await client.auth.signInWithPassword({
    email,
    password: PASSWORD,
    options: CAPTCHA,
  })
  if (error) throw error
  return { client, session: data.session }
}

/**
 * Decodes the middle part of the token without checking the signature. If the token is missing,
 * parsing the empty text throws, and the test fails.
 */
function claimsOf(token = ''): Record<string, unknown> {
  return JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString())
}

/**
 * Reads the code from the backend's own mailbox, where the latest mail to an address can be
 * fetched.
 */
const mailedCode = async (email: string): Promise<string> =>
  (await (await fetch(`${backend.url}/mailbox/latest?email=${email}`)).json()).code

describe('mailed codes', () => {
  const email = 'newcomer@example.com'

  test('sign in a new email address, each code only once', async () => {
    const { auth } = connect()
    expect((await auth.signInWithOtp({ email, options: CAPTCHA })).error).toBeNull()
    const code = await mailedCode(email)
    expect(code).toMatch(/^\d{6}$/)

    // Has to differ from the real code, which could happen to be 000000.
    const wrong = code === '000000' ? '000001' : '000000'
    const refused = await auth.verifyOtp({ email, token: wrong, type: 'email' })
    expect(refused.error).toMatchObject({ status: 403, code: 'otp_expired' })

    const { data } = await auth.verifyOtp({ email, token: code, type: 'email' })
    expect(data.user).toMatchObject({ email, role: 'authenticated' })
    expect(claimsOf(data.session?.access_token)).toMatchObject({
      sub: data.user?.id,
      role: 'authenticated',
      aal: 'aal1',
      amr: [{ method: 'otp' }],
      session_id: expect.any(String),
    })

    // A used code gets the same error as a wrong one.
    const again = await auth.verifyOtp({ email, token: code, type: 'email' })
    expect(again.error?.code).toBe('otp_expired')
  })

  test('are not sent without a captcha, nor twice within a minute', async () => {
    const { auth } = connect()
    const impatient = 'impatient@example.com'
    expect((await auth.signInWithOtp({ email: impatient })).error?.code).toBe('captcha_failed')
    await auth.signInWithOtp({ email: impatient, options: CAPTCHA })
    const { error } = await auth.signInWithOtp({ email: impatient, options: CAPTCHA })
    expect(error).toMatchObject({
      status: 429,
      code: 'over_email_send_rate_limit',
      message: expect.stringMatching(/only request this after \d+ seconds/),
    })
  })
})

describe('sessions', () => {
  test('a refresh keeps the session; using an old refresh token later ends it', async () => {
    await newAccount('refresh@example.com')
    const { client, session: first } = await signIn('refresh@example.com')
    const second = (await client.auth.refreshSession()).data.session
    const third = (await client.auth.refreshSession()).data.session
    // Three different tokens show that each refresh hands out a new one, while the session id
    // below stays the same.
    expect(new Set([first, second, third].map((each) => each?.refresh_token)).size).toBe(3)
    expect(claimsOf(third?.access_token).session_id).toBe(claimsOf(first.access_token).session_id)

    // Moves past the seconds in which an old refresh token is still accepted; the test with two
    // tabs covers that time.
    await connect(backend.serviceKey).rpc('let_a_minute_pass')
    // The first token is two refreshes old, and its successor has been used too. That ends the
    // whole session, so even the client's newest token is refused next.
    const stolen = await connect().auth.refreshSession(first)
    expect(stolen.error?.code).toBe('refresh_token_already_used')
    expect((await client.auth.refreshSession()).error?.code).toBe('refresh_token_already_used')
  })

  test('a client that missed the response to its refresh can repeat it', async () => {
    await newAccount('offline@example.com')
    const { client, session } = await signIn('offline@example.com')
    const next = (await client.auth.refreshSession()).data.session
    await connect(backend.serviceKey).rpc('let_a_minute_pass')
    // Here the old token is only one refresh back, and its successor was never used. The backend
    // returns that same successor, even after a minute.
    const retried = await connect().auth.refreshSession(session)
    expect(retried.data.session?.refresh_token).toBe(next?.refresh_token)
  })

  test('an old refresh token that is used within seconds leaves newer ones valid', async () => {
    await newAccount('twotabs@example.com')
    const { client, session: first } = await signIn('twotabs@example.com')
    await client.auth.refreshSession()
    await client.auth.refreshSession()
    // Two refreshes old, as in the first test, but without the wait.
    expect((await connect().auth.refreshSession(first)).error).toBeNull()
    await connect(backend.serviceKey).rpc('let_a_minute_pass')
    // The newest token still works after a minute, so the early reuse didn't end the session.
    expect((await client.auth.refreshSession()).error).toBeNull()
  })

  test('signing out ends the sessions of its scope', async () => {
    await newAccount('devices@example.com')
    const phone = await signIn('devices@example.com')
    const tablet = await signIn('devices@example.com')
    const laptop = await signIn('devices@example.com')
    // Asks the server about each access token, in the order phone, tablet, laptop. The tokens
    // themselves haven't expired, so an error means that the session has ended.
    const alive = async () =>
      Promise.all(
        [phone, tablet, laptop].map(async ({ session }) => {
          const { error } = await connect().auth.getUser(session.access_token)
          return error ? error.name : 'signed in'
        }),
      )

    await phone.client.auth.signOut({ scope: 'local' })
    expect(await alive()).toEqual(['AuthSessionMissingError', 'signed in', 'signed in'])
    // Spares the tablet, which makes the call, and ends the laptop's session. The phone's had
    // already ended.
    await tablet.client.auth.signOut({ scope: 'others' })
    expect(await alive()).toEqual([
      'AuthSessionMissingError',
      'signed in',
      'AuthSessionMissingError',
    ])
  })

  test('a token with changed claims is refused', async () => {
    await newAccount('forger@example.com')
    const { session } = await signIn('forger@example.com')
    const [head, , signature] = session.access_token.split('.')
    // Only the role changes, and the old signature is kept, so it no longer fits the claims.
    const claims = { ...claimsOf(session.access_token), role: 'service_role' }
    const forged = [
      head,
      Buffer.from(JSON.stringify(claims)).toString('base64url'),
      signature,
    ].join('.')
    const user = await connect().auth.getUser(forged)
    expect(user.error).toMatchObject({ status: 403, code: 'bad_jwt' })
    // The data routes must refuse the token as well. They answer with a status and code of their
    // own, 401 and PGRST301 instead of 403 and `bad_jwt`.
    const rest = await fetch(`${backend.url}/rest/v1/rpc/let_a_minute_pass`, {
      method: 'POST',
      headers: { apikey: backend.anonKey, Authorization: `Bearer ${forged}` },
    })
    expect(rest.status).toBe(401)
    expect(await rest.json()).toMatchObject({ code: 'PGRST301' })
  })
})

test('a sign-in through a provider works once, and only in the client that began it', async () => {
  const { auth } = connect()
  const { data } = await auth.signInWithOAuth({
    provider: 'google',
    options: { redirectTo: 'tandrelix://oauth', skipBrowserRedirect: true },
  })
  const page = await (await fetch(data.url ?? '')).text()
  expect(page).toContain('Sign in with Google')

  // What the page's form sends when an address is chosen.
  const form = new URL(data.url ?? '').searchParams
  form.set('email', 'outsider@example.com')
  // The redirect leads to the app's own scheme, which `fetch` can't follow, so the address is read
  // from the header.
  const chosen = await fetch(`${backend.url}/auth/v1/authorize`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
    body: form.toString(),
    redirect: 'manual',
  })
  const returned = new URL(chosen.headers.get('location') ?? '')
  expect(returned.href).toMatch(/^tandrelix:\/\/oauth\?code=/)
  const code = returned.searchParams.get('code') ?? ''

  const eavesdropper = connect().auth
  // Begins a sign-in of its own to have a verifier to send. The exchange then fails because the
  // verifier is the wrong one, not because there is none.
  await eavesdropper.signInWithOAuth({ provider: 'google', options: { skipBrowserRedirect: true } })
  expect((await eavesdropper.exchangeCodeForSession(code)).error?.code).toBe('bad_code_verifier')

  // The failed attempt hasn't used up the code.
  const session = await auth.exchangeCodeForSession(code)
  expect(session.data.user?.email).toBe('outsider@example.com')
  // The exchange used up the client's verifier. A new sign-in provides another, so the error below
  // is about the spent code.
  await auth.signInWithOAuth({ provider: 'google', options: { skipBrowserRedirect: true } })
  expect((await auth.exchangeCodeForSession(code)).error?.code).toBe('flow_state_not_found')
})

test('a second factor raises the session to aal2 and ends the sessions without it', async () => {
  await newAccount('careful@example.com')
  const { client } = await signIn('careful@example.com')
  // A second session at aal1, which has to end once the factor is verified in the first.
  const { session: elsewhere } = await signIn('careful@example.com')
  const { mfa } = client.auth

  const enrolled = await mfa.enroll({ factorType: 'totp', friendlyName: 'Phone' })
  if (enrolled.error) throw enrolled.error
  const { id: factorId, totp } = enrolled.data
  expect(totp.qr_code).toContain('<svg')
  const authenticator = new TOTP({ secret: Secret.fromBase32(totp.secret) })

  // Yesterday's code, which has expired.
  const stale = authenticator.generate({ timestamp: Date.now() - 86_400_000 })
  const refused = await mfa.challengeAndVerify({ factorId, code: stale })
  expect(refused.error?.code).toBe('mfa_verification_failed')
  // A refused code leaves the session at its old level.
  expect((await mfa.getAuthenticatorAssuranceLevel()).data?.currentLevel).toBe('aal1')

  const code = authenticator.generate()
  expect((await mfa.challengeAndVerify({ factorId, code })).error).toBeNull()
  expect((await mfa.getAuthenticatorAssuranceLevel()).data).toMatchObject({
    currentLevel: 'aal2',
    nextLevel: 'aal2',
    currentAuthenticationMethods: expect.arrayContaining([
      expect.objectContaining({ method: 'totp' }),
    ]),
  })
  const ended = await connect().auth.getUser(elsewhere.access_token)
  expect(ended.error?.name).toBe('AuthSessionMissingError')

  // With the factor in place, a password alone still signs in, but only at aal1. The next level,
  // aal2, tells the client that a code is owed.
  const later = await signIn('careful@example.com')
  const owed = await later.client.auth.mfa.getAuthenticatorAssuranceLevel()
  expect(owed.data).toMatchObject({ currentLevel: 'aal1', nextLevel: 'aal2' })
  // A session that hasn't passed the second factor can't remove it. The first client is at aal2,
  // so it can.
  const tooEarly = await later.client.auth.mfa.unenroll({ factorId })
  expect(tooEarly.error?.code).toBe('insufficient_aal')
  expect((await mfa.unenroll({ factorId })).error).toBeNull()
})
