import type { Context } from 'hono'

import { AuthError, invalidInput } from './authError'
import { captchaRequired } from './settings'

/** The fields of a JSON body; each is checked where it is read. */
export type Fields = Record<string, unknown>

const isFields = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export async function fieldsOf(c: Context): Promise<Fields> {
  const text = await c.req.text()
  if (!text) return {}
  try {
    const body: unknown = JSON.parse(text)
    if (isFields(body)) return body
  } catch {
    // Gets the error below, like a body that is no object.
  }
  throw new AuthError(400, 'bad_json', 'Could not parse request body as JSON')
}

/** Refuses fields that hosted projects know, but nothing here needs. */
export function refuseOthers(fields: Fields, names: string[]) {
  const other = Object.keys(fields).find((name) => !names.includes(name))
  if (other) throw invalidInput(`The development backend does not support the field ${other}`)
}

export function textField(fields: Fields, name: string): string | undefined {
  const value = fields[name]
  if (value === undefined || value === null || value === '') return undefined
  if (typeof value !== 'string') throw invalidInput(`${name} must be a string`)
  return value
}

export function requiredText(fields: Fields, name: string): string {
  const value = textField(fields, name)
  if (value === undefined) throw invalidInput(`${name} is required`)
  return value
}

export function objectField(fields: Fields, name: string): Fields | undefined {
  const value = fields[name]
  return isFields(value) ? value : undefined
}

/** Returns the email address as accounts store it: trimmed and in lower case. */
export function emailField(fields: Fields): string {
  const email = textField(fields, 'email')?.trim().toLowerCase()
  if (!email) throw invalidInput('An email address is required')
  if (!/^[^\s@]+@[^\s@]+$/.test(email) || email.length > 255) {
    throw invalidInput('Unable to validate email address: invalid format')
  }
  return email
}

/** What hCaptcha answers to its test key, which the app on a phone uses by default. */
const HCAPTCHA_TEST_TOKEN = '10000000-aaaa-bbbb-cccc-000000000001'

export function requireCaptcha(fields: Fields) {
  if (!captchaRequired()) return
  const token = textField(objectField(fields, 'gotrue_meta_security') ?? {}, 'captcha_token')
  if (token?.startsWith('preview-captcha-') || token === HCAPTCHA_TEST_TOKEN) return
  const reason = token ? 'invalid-input-response' : 'no captcha_token found'
  throw new AuthError(400, 'captcha_failed', `captcha protection: request disallowed (${reason})`)
}
