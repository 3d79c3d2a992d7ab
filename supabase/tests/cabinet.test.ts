/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'

import { ban, newMember, outcome, signInWithoutSecondFactor, visitor, type Member } from './members'
import { SECOND_FACTOR } from './refusals'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
}, START_TIMEOUT)
afterAll(() => backend.close())

const payload = (cabinets: number, changes: object = {}) =>
  JSON.stringify({
    codec: 'B1',
    schemaVersion: 2,
    layout: { cabinets },
    environment: {},
    ...changes,
  })

const get = async (who: Member, known: string | null, version = 2) =>
  (
    await who.client
      .rpc('get_cabinet_layout', { p_known_revision: known, p_supported_schema_version: version })
      .throwOnError()
  ).data

const save = async (who: Member, expected: string, write: string, json: string, intent = 'save') =>
  (
    await who.client
      .rpc('save_cabinet_layout', {
        p_expected_revision: expected,
        p_write_id: write,
        p_payload_json: json,
        p_intent: intent,
      })
      .throwOnError()
  ).data

test('two devices share one layout without overwriting each other', async () => {
  const member = await newMember(backend)
  expect(await get(member, null)).toEqual({ status: 'empty', revision: '0' })
  expect(await get(member, '0')).toEqual({ status: 'empty', revision: '0' })

  const answers = await Promise.all([
    save(member, '0', 'phone', payload(1)),
    save(member, '0', 'tablet', payload(2)),
  ])
  expect(answers.map((answer) => answer.status).sort()).toEqual(['conflict', 'saved'])
  expect(answers.map((answer) => answer.revision)).toEqual(['1', '1'])

  expect(await save(member, '1', 'second', payload(3))).toMatchObject({
    status: 'saved',
    revision: '2',
    write_id: 'second',
  })
  const third = await save(member, '2', 'third', payload(4), 'clear')
  // A repeated write gets the revision of its first attempt, not the latest one.
  expect(await save(member, '1', 'second', payload(3))).toMatchObject({
    status: 'duplicate',
    revision: '2',
    write_id: 'second',
  })
  expect((await save(member, '3', 'second', payload(5))).status).toBe('write_id_reused')
  expect(await save(member, '3', 'fourth', payload(4))).toMatchObject({
    status: 'no_change',
    revision: '3',
    payload_hash: third.payload_hash,
  })

  expect(await get(member, '2')).toMatchObject({
    status: 'snapshot',
    revision: '3',
    payload: JSON.parse(payload(4)),
    updated_at: expect.any(String),
  })
  expect(await get(member, '3')).toMatchObject({ status: 'unchanged', revision: '3' })
  expect((await get(member, '2', 1)).status).toBe('update_required')
  expect(await get(await newMember(backend), null)).toMatchObject({ status: 'empty' })
})

test('invalid requests get a status, not an error', async () => {
  const member = await newMember(backend)
  const bad: [string, string, string, string?][] = [
    ['01', 'w', payload(1)],
    ['-1', 'w', payload(1)],
    ['12345678901234567890', 'w', payload(1)],
    ['0', '', payload(1)],
    ['0', 'w'.repeat(101), payload(1)],
    ['0', 'w', payload(1), 'drop'],
    ['0', 'w', '{'],
    ['0', 'w', '[]'],
    ['0', 'w', payload(1, { codec: 'B2' })],
    ['0', 'w', payload(1, { schemaVersion: 3 })],
    ['0', 'w', payload(1, { layout: [] })],
    ['0', 'w', payload(1, { environment: '\u0000' })],
    ['0', 'w', payload(1, { environment: { note: '\u0000' } })],
    ['0', 'w', payload(1, { environment: { note: 'x'.repeat(131_072) } })],
  ]
  for (const [revision, write, json, intent] of bad) {
    expect(await save(member, revision, write, json, intent)).toEqual({
      status: 'invalid_request',
      revision: '0',
    })
  }
  expect((await get(member, 'latest')).status).toBe('invalid_request')
  expect((await save(member, '0', 'w', payload(1))).status).toBe('saved')
})

test('who may sync', async () => {
  const call = (who: Pick<Member, 'client'>) =>
    outcome(
      who.client.rpc('get_cabinet_layout', {
        p_known_revision: null,
        p_supported_schema_version: 2,
      }),
    )
  const banned = await newMember(backend)
  await ban(backend, banned)
  expect(await call(banned)).toBe('ok')
  expect(await call(await signInWithoutSecondFactor(backend, await newMember(backend)))).toBe(
    SECOND_FACTOR,
  )
  expect(await call({ client: visitor(backend) })).toMatch(/^42501 /)
})

test('too many calls are refused for a while, and operators can switch the sync off', async () => {
  const member = await newMember(backend)
  await backend.sql(
    `insert into private.write_counts (user_id, kind, minute, n)
       select '${member.id}', 'cabinet', date_trunc('minute', now()) + m * interval '1 minute', 60
       from generate_series(0, 1) m`,
  )
  const { status, retry_after_seconds: wait } = await get(member, null)
  expect(status).toBe('rate_limited')
  expect(wait).toBeGreaterThan(0)
  expect(wait).toBeLessThanOrEqual(60)

  const set = (value: string) =>
    backend.sql(`update private.admin_config set value = '${value}' where key = 'cabinet_sync'`)
  await set('off')
  expect(await get(member, null)).toEqual({ status: 'disabled', revision: '0' })
  await set('on')
})
