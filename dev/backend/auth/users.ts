/*
 * Reads and writes accounts in the tables of the `auth` schema. Reads go through `USER_JSON`,
 * which lets Postgres build the whole client view of an account, with its identities and factors,
 * in one query. Password hashes are not part of that view and have their own reader,
 * `passwordHashOf`. The functions take the caller's transaction and open none themselves, so the
 * caller decides what is committed together.
 */
import { randomUUID } from 'node:crypto'

import type { Queries } from '../database'

import { AuthError } from './authError'
import type { Fields } from './requestBody'

/**
 * A second factor as `USER_JSON` lists it: the row of `auth.mfa_factors` without `user_id` and
 * `secret`, which must not reach the client.
 */
export interface Factor {
  id: string
  friendly_name?: string
  factor_type: 'totp'
  status: 'verified' | 'unverified'
}

/** An account as the client gets it. */
export interface User {
  id: string
  aud: string
  role: string
  email: string
  /**
   * Missing rather than null until the address is confirmed, because `USER_JSON` strips nulls from
   * this part.
   */
  email_confirmed_at?: string
  last_sign_in_at?: string
  app_metadata: Fields
  user_metadata: Fields
  identities: Fields[]
  /**
   * Missing if the account has no factors: `jsonb_agg` over no rows gives null, which is stripped.
   * `identities` falls back to an empty list instead.
   */
  factors?: Factor[]
  created_at: string
}

/**
 * An unverified factor doesn't count, so an enrolment that was begun but not finished gives false.
 */
export const hasVerifiedFactor = ({ factors = [] }: User): boolean =>
  factors.some((factor) => factor.status === 'verified')

// Like the hosted service, leaves out timestamps that are null.
const USER_JSON = `
  jsonb_strip_nulls(jsonb_build_object(
    'email_confirmed_at', u.email_confirmed_at,
    'confirmed_at', u.confirmed_at,
    'confirmation_sent_at', u.confirmation_sent_at,
    'recovery_sent_at', u.recovery_sent_at,
    'last_sign_in_at', u.last_sign_in_at,
    'factors', (
      select jsonb_agg(to_jsonb(f) - 'user_id' - 'secret' order by f.created_at)
        from auth.mfa_factors f where f.user_id = u.id
    )
  )) || jsonb_build_object(
    'id', u.id,
    'aud', u.aud,
    'role', u.role,
    'email', coalesce(u.email, ''),
    'phone', coalesce(u.phone, ''),
    'app_metadata', coalesce(u.raw_app_meta_data, '{}'),
    'user_metadata', coalesce(u.raw_user_meta_data, '{}'),
    'identities', coalesce((
      select jsonb_agg(
               to_jsonb(i) - 'id' - 'provider_id'
                 || jsonb_build_object('identity_id', i.id, 'id', i.provider_id)
               order by i.created_at)
        from auth.identities i where i.user_id = u.id
    ), '[]'),
    'created_at', u.created_at,
    'updated_at', u.updated_at,
    'is_anonymous', u.is_anonymous
  )`

/**
 * Compares the id as text, so a string that is no UUID finds nothing instead of raising a Postgres
 * error.
 */
export async function userById(tx: Queries, id: string): Promise<User | undefined> {
  const { rows } = await tx.query<{ user: User }>(
    `select ${USER_JSON} as "user" from auth.users u where u.id::text = $1`,
    [id],
  )
  return rows[0]?.user
}

export async function requireUser(tx: Queries, id: string): Promise<User> {
  const user = await userById(tx, id)
  if (!user) throw new AuthError(404, 'user_not_found', 'User not found')
  return user
}

export async function userByEmail(tx: Queries, email: string): Promise<User | undefined> {
  const { rows } = await tx.query<{ user: User }>(
    `select ${USER_JSON} as "user" from auth.users u where lower(u.email) = $1`,
    [email],
  )
  return rows[0]?.user
}

interface NewUser {
  id?: string
  email: string
  provider?: string
  passwordHash?: string
  confirmed?: boolean
  userMetadata?: Fields
}

/**
 * Adds the account and its first identity, then returns it as the client sees it. Without
 * `confirmed`, `email_confirmed_at` stays null. With the default provider, the app metadata
 * becomes `{"provider":"email","providers":["email"]}`.
 */
export async function createUser(tx: Queries, input: NewUser): Promise<User> {
  const { id = randomUUID(), email, provider = 'email' } = input
  await tx.query(
    `insert into auth.users
       (id, email, encrypted_password, email_confirmed_at, raw_app_meta_data, raw_user_meta_data)
     values ($1, $2, $3, case when $4::boolean then now() end, $5::text::jsonb, $6::text::jsonb)`,
    [
      id,
      email,
      input.passwordHash ?? '',
      input.confirmed ?? false,
      JSON.stringify({ provider, providers: [provider] }),
      JSON.stringify(input.userMetadata ?? {}),
    ],
  )
  // Has to come before the read below, or the returned account would lack its identity.
  await addIdentity(tx, id, provider, email)
  return requireUser(tx, id)
}

/** Records a sign-in through a provider. Later calls only update the time of the sign-in. */
export async function addIdentity(tx: Queries, userId: string, provider: string, email: string) {
  // An email identity is keyed by the account's id, one of another provider by the address. As the
  // conflict target includes the provider, one address can have an identity at each of two
  // providers.
  const providerId = provider === 'email' ? userId : email
  const data = { sub: providerId, email, email_verified: true }
  await tx.query(
    `insert into auth.identities (provider_id, user_id, identity_data, provider, last_sign_in_at)
     values ($1, $2, $3::text::jsonb, $4, now())
     on conflict (provider_id, provider) do update set last_sign_in_at = now()`,
    [providerId, userId, JSON.stringify(data), provider],
  )
}

/**
 * `coalesce` keeps the time of the first confirmation when a later code is redeemed; `updated_at`
 * moves each time.
 */
export async function confirmEmail(tx: Queries, userId: string) {
  await tx.query(
    `update auth.users set email_confirmed_at = coalesce(email_confirmed_at, now()),
            updated_at = now() where id = $1`,
    [userId],
  )
}

/**
 * Takes the finished hash, not the password. An unknown id changes no row and raises no error.
 */
export async function changePassword(tx: Queries, userId: string, hash: string) {
  await tx.query(
    'update auth.users set encrypted_password = $2, updated_at = now() where id = $1',
    [userId, hash],
  )
}

/**
 * Null means either that there is no such account or that its column is null; callers can't tell
 * the two apart.
 */
export async function passwordHashOf(tx: Queries, userId: string): Promise<string | null> {
  const { rows } = await tx.query<{ hash: string | null }>(
    'select encrypted_password as hash from auth.users where id = $1',
    [userId],
  )
  return rows[0]?.hash ?? null
}
