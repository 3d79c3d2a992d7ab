/*
 * Plays the part of an outside sign-in provider and finishes the PKCE flow that the client began.
 * `providerRequest` checks the client's parameters, and `accountPage` offers accounts and carries
 * those parameters along in hidden fields. `acceptAccount` then stores a one-time code with the
 * client's challenge and builds the address that leads back to the app. `exchangeCode` trades that
 * code for a session if the client can present the verifier behind the challenge. The
 * `auth.flow_state` row is the only link between these last two steps.
 */
import { createHash, randomUUID } from 'node:crypto'

import { html } from 'hono/html'

import type { Queries } from '../database'
import type { Backend } from '../server'

import { AuthError, invalidInput } from './authError'
import { requiredText, type Fields } from './requestBody'
import { startSession, type SessionTokens } from './sessions'
import { PROVIDER_CODE_SECONDS } from './settings'
import { addIdentity, confirmEmail, createUser, userByEmail } from './users'

const PROVIDERS: Record<string, string> = { google: 'Google', discord: 'Discord' }

/** The parameters with which the client starts a sign-in through a provider such as Google. */
export interface ProviderRequest {
  provider: string
  redirectTo: string
  codeChallenge: string
  method: 's256' | 'plain'
}

export function providerRequest(fields: Fields, backend: Backend): ProviderRequest {
  const provider = requiredText(fields, 'provider')
  // `hasOwn` keeps inherited names such as `constructor` from passing as providers.
  if (!Object.hasOwn(PROVIDERS, provider)) {
    throw invalidInput(`Unsupported provider: provider ${provider} is not enabled`)
  }
  // Clients may write `S256`, while the comparison below and the stored value use lower case. Only
  // a missing or null method falls back to `s256`; an empty one is refused.
  const method = String(fields.code_challenge_method ?? 's256').toLowerCase()
  if (method !== 's256' && method !== 'plain') {
    throw invalidInput('code_challenge_method must be s256 or plain')
  }
  // Unlike the method above, an empty address also falls back to the default.
  const redirectTo = String(fields.redirect_to || backend.baseUrl)
  if (!URL.canParse(redirectTo) || /^(javascript|data):/i.test(redirectTo)) {
    throw invalidInput('redirect_to must be a URL')
  }
  return { provider, redirectTo, method, codeChallenge: requiredText(fields, 'code_challenge') }
}

function returnAddress(request: ProviderRequest, answer: Record<string, string>): string {
  const address = new URL(request.redirectTo)
  // `set` replaces a parameter of the same name and keeps the others: `?tab=1` with a code of
  // `abc` becomes `?tab=1&code=abc`.
  for (const [name, value] of Object.entries(answer)) address.searchParams.set(name, value)
  return address.href
}

/** Returns the URL that leads back to the app, with a code that the app exchanges for a session. */
export async function acceptAccount(tx: Queries, request: ProviderRequest, email: string) {
  const known = await userByEmail(tx, email)
  const user = known ?? (await createUser(tx, { email, provider: request.provider }))
  // A known account gets the provider as an added identity; for a new one, `createUser` was
  // already given the provider.
  if (known) await addIdentity(tx, user.id, request.provider, email)
  await confirmEmail(tx, user.id)
  const code = randomUUID()
  // Stores the challenge next to the code, so that the code from the address is not enough by
  // itself to get a session.
  await tx.query(
    `insert into auth.flow_state (id, user_id, auth_code, code_challenge_method, code_challenge,
                                  provider_type, authentication_method, auth_code_issued_at)
     values ($1, $2, $3, $4::text::auth.code_challenge_method, $5, $6, 'oauth', now())`,
    [randomUUID(), user.id, code, request.method, request.codeChallenge, request.provider],
  )
  return returnAddress(request, { code })
}

/** Exchanges a sign-in code for a session. Only the client that started the sign-in can (PKCE). */
export async function exchangeCode(
  tx: Queries,
  backend: Backend,
  fields: Fields,
): Promise<SessionTokens> {
  const code = requiredText(fields, 'auth_code')
  const verifier = requiredText(fields, 'code_verifier')
  const { rows } = await tx.query<{ user_id: string; method: string; challenge: string }>(
    `select user_id::text, code_challenge_method::text as method, code_challenge as challenge
       from auth.flow_state
      where auth_code = $1 and auth_code_issued_at > now() - make_interval(secs => $2)`,
    [code, PROVIDER_CODE_SECONDS],
  )
  const flow = rows[0]
  if (!flow) {
    const message = 'invalid flow state, no valid flow state found'
    throw new AuthError(404, 'flow_state_not_found', message)
  }
  // For `s256` the challenge is the SHA-256 of the verifier in base64url without padding, 43
  // characters long. For `plain` it is the verifier itself.
  const answer =
    flow.method === 'plain' ? verifier : createHash('sha256').update(verifier).digest('base64url')
  if (answer !== flow.challenge) {
    const message = 'code challenge does not match previously saved code verifier'
    throw new AuthError(400, 'bad_code_verifier', message)
  }
  // Runs only after the verifier has matched, so a wrong verifier doesn't use up the code. Later
  // exchanges with this code find no row.
  await tx.query('delete from auth.flow_state where auth_code = $1', [code])
  return startSession(tx, backend, flow.user_id, 'oauth')
}

export async function accountChoices(tx: Queries): Promise<string[]> {
  // Offers the eight oldest confirmed accounts; the email address settles ties, so the order stays
  // stable.
  const { rows } = await tx.query<{ email: string }>(
    `select email from auth.users where email_confirmed_at is not null
      order by created_at, email limit 8`,
  )
  return rows.map((row) => row.email)
}

/** Stands in for the provider's own sign-in page. */
export function accountPage(request: ProviderRequest, emails: string[]) {
  const denied = returnAddress(request, { error: 'access_denied', error_description: '' })
  // `html` escapes the strings put into it but leaves nested `html` results as markup. With no
  // emails, the first form's expression is `false`, which renders as nothing. The forms name no
  // action, so they post to the page's own URL.
  return html`<!doctype html>
    <html lang="en">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width" />
        <title>${PROVIDERS[request.provider]} sign-in</title>
        <style>
          :root {
            color-scheme: light dark;
            font: 16px/1.5 system-ui;
          }
          body {
            max-width: 24rem;
            margin: 3rem auto;
            padding: 0 1rem;
          }
          button,
          input {
            box-sizing: border-box;
            width: 100%;
            margin: 0.25rem 0;
            padding: 0.7rem 1rem;
            font: inherit;
            text-align: left;
          }
        </style>
      </head>
      <body>
        <h1>Sign in with ${PROVIDERS[request.provider]}</h1>
        <p>This page stands in for the provider. Choose an account:</p>
        ${
          emails.length > 0 &&
          html`<form method="post">
            ${requestFields(request)}
            ${emails.map((email) => html`<button name="email" value="${email}">${email}</button>`)}
          </form>`
        }
        <form method="post">
          ${requestFields(request)}
          <input type="email" name="email" required placeholder="another@example.com" />
          <button>Continue with this address</button>
        </form>
        <p><a href="${denied}">Cancel</a></p>
      </body>
    </html>`
}

/**
 * The names are those that `providerRequest` reads, so the posted form can be checked by it again.
 * Renaming a field in one place breaks the other.
 */
const requestFields = (request: ProviderRequest) =>
  Object.entries({
    provider: request.provider,
    redirect_to: request.redirectTo,
    code_challenge: request.codeChallenge,
    code_challenge_method: request.method,
  }).map(([name, value]) => html`<input type="hidden" name="${name}" value="${value}" />`)
