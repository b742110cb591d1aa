/*
 * Runs provider storage and the choice of a model for a job against a fresh database per test,
 * with a key store that can be locked at will. The first half follows a key through its life:
 * bound to a server, replaced, cleared, locked away or unreadable. The second half follows which
 * provider serves a job as providers are added, lose their keys or are deleted. The sealing is
 * module state shared with the code under test, so it is set anew before each test.
 */
import { beforeEach, expect, test } from 'vitest'
import type { CreateModelProviderInput } from '../../../shared/models/requests.ts'
import { type Connection, createEmptyAccountDatabase, systemEnv } from '../../runtime/index.ts'
import { sealKeysWith } from './keys.ts'
import {
  createModelProvider,
  deleteModelProvider,
  getModelProviderCredential,
  listModelProviders,
  updateModelProvider,
} from './repository.ts'
import {
  listWorkloadProfileStates,
  resolveAsideCredential,
  resolveWorkloadCredential,
  setWorkloadModelOverride,
} from './selection.ts'

let db: Connection
let isLocked: boolean
/**
 * Stands between the store and both of its operations, since a locked store can neither seal nor
 * open.
 */
const whileOpen = <T>(value: T): T => {
  if (isLocked) throw new Error('locked')
  return value
}
beforeEach(() => {
  db = createEmptyAccountDatabase()
  isLocked = false
  sealKeysWith({
    // Reversing the bytes makes sealing more than a copy: a key reads correctly only if decrypt
    // has undone it.
    encrypt: (text) => whileOpen(Buffer.from(text).reverse()),
    decrypt: (bytes) => whileOpen(Buffer.from(bytes).reverse().toString()),
  })
})

/**
 * The blanks around the key and the slash after the address are deliberate; both must be gone once
 * stored.
 */
const create = (more: Partial<CreateModelProviderInput> = {}) =>
  createModelProvider(db, {
    name: 'Mine',
    type: 'custom',
    baseUrl: 'https://models.com/v1/',
    apiKey: ' sk-1 ',
    defaultModel: 'm',
    ...more,
  })
/**
 * The model name does not affect the key, but a blank one would be refused.
 */
const keyOf = (providerId: string) => getModelProviderCredential(db, { providerId, modelId: 'x' }).apiKey
/**
 * Counts the rows that hold sealed keys, to find any left behind without a provider.
 */
const storedKeys = () =>
  db.prepare("SELECT count(*) FROM user_settings WHERE key LIKE 'models.%'").pluck().get()

test('a key stays with the server it was entered for', () => {
  const { id, baseUrl } = create()
  expect([baseUrl, keyOf(id)]).toEqual(['https://models.com/v1', 'sk-1'])
  // Looks through the bytes of the entire database, so the plain key may not stand in any table.
  expect(db.serialize().includes('sk-1')).toBe(false)
  // A new path on the same server keeps the key, as only the origin is compared.
  updateModelProvider(db, { id, baseUrl: 'https://models.com/v2', maxTokens: 4000 })
  expect(updateModelProvider(db, { id, name: 'Ours' })).toMatchObject({
    name: 'Ours',
    hasApiKey: true,
    parameters: { maxTokens: 4000 },
  })
  // Another host drops the key, and null clears the limit that the rename above had left alone.
  expect(updateModelProvider(db, { id, baseUrl: 'https://others.com/v1', maxTokens: null })).toMatchObject({
    hasApiKey: false,
    parameters: {},
  })
  // The sealed key is deleted, not merely unlinked from its provider.
  expect(storedKeys()).toBe(0)
  expect(updateModelProvider(db, { id, apiKey: 'sk-2' }).hasApiKey).toBe(true)
  // Clearing wins over a key given in the same call.
  expect(updateModelProvider(db, { id, apiKey: 'sk-3', clearApiKey: true }).hasApiKey).toBe(false)
})

test('a locked key store is told from a missing key', () => {
  const { id } = create()
  isLocked = true
  // Listing still works while locked and claims the key, so the author is not asked to type it
  // again.
  expect(listModelProviders(db)).toMatchObject([{ hasApiKey: true }])
  expect(() => keyOf(id)).toThrow('locked')
  expect(() => create()).toThrow('unavailable')
  isLocked = false
  // Only version 1 is read, so this record counts as no key although it holds sealed text.
  const unreadable = JSON.stringify({ v: 2, encrypted: 'AAAA' })
  db.prepare("UPDATE user_settings SET value_json = ? WHERE key LIKE 'models.%'").run(unreadable)
  expect(keyOf(id)).toBeNull()
})

test('a key that was sealed on another computer is missing, and its provider says so', () => {
  const { id } = create()
  // Sealing works and opening fails. That difference tells a foreign key from a locked store,
  // where both fail.
  sealKeysWith({
    encrypt: (text) => Buffer.from(text),
    decrypt: () => {
      throw new Error('Sealed with another key.')
    },
  })
  expect(keyOf(id)).toBeNull()
  expect(listModelProviders(db)).toMatchObject([{ hasApiKey: false }])
})

test('refusals leave nothing behind', () => {
  // All but the first case carry a good key, so they also show that the other fields are checked
  // before a key is stored.
  for (const [input, message] of [
    [{ apiKey: 'sk-••••cret' }, 'No request can hold this API Key.'],
    [{ baseUrl: ' ' }, 'Base URL is required.'],
    [{ baseUrl: 'http://192.168.1.2/v1' }, '公网请使用 https'],
    [{ name: ' ' }, 'Provider name'],
    [{ defaultModel: '' }, 'Default model'],
  ] as const) {
    expect(() => create(input)).toThrow(message)
  }
  expect(storedKeys()).toBe(0)
  // A known type supplies its usual address when none is entered, and a key of blanks is no key.
  expect(create({ type: 'deepseek', baseUrl: '', apiKey: '  ' })).toMatchObject({
    baseUrl: 'https://api.deepseek.com/v1',
    hasApiKey: false,
  })
})

test('a job goes to the provider chosen for it, while that one can be used', () => {
  expect(resolveWorkloadCredential(db, 'easy')).toBeNull()
  const { id } = create()
  const other = create({ defaultModel: 'other' })
  // The provider without a key must be passed over, although it was changed last.
  updateModelProvider(db, { id: other.id, clearApiKey: true })
  expect(resolveWorkloadCredential(db, 'easy')?.provider.id).toBe(id)
  setWorkloadModelOverride(db, { profile: 'easy', providerId: id })
  expect(resolveWorkloadCredential(db, 'easy')).toMatchObject({ modelId: 'm', apiKey: 'sk-1' })
  // The states come in a fixed order with the easy job in the middle.
  expect(listWorkloadProfileStates(db).map(({ source }) => source)).toEqual(['none', 'override', 'none'])
  updateModelProvider(db, { id, clearApiKey: true })
  // Nothing is left to fall back on, since the other provider has no key either.
  expect(resolveWorkloadCredential(db, 'easy')).toBeNull()
  expect(() => setWorkloadModelOverride(db, { profile: 'complex', providerId: id })).toThrow('unavailable')
  updateModelProvider(db, { id, apiKey: 'sk-2' })
  expect(resolveWorkloadCredential(db, 'easy')).not.toBeNull()
  deleteModelProvider(db, id)
  // Deleting takes the sealed key and the job's override with it.
  expect([storedKeys(), listWorkloadProfileStates(db)[1]?.source]).toEqual([0, 'none'])
})

test('what nobody has chosen stays with the provider that was added first', () => {
  // A clock that moves on with each reading gives the two providers different times, so their
  // order is certain.
  let now = 0
  const env = { ...systemEnv, now: () => ++now }
  const add = () =>
    createModelProvider(
      db,
      { name: 'Mine', type: 'custom', baseUrl: 'https://models.com', apiKey: 'k', defaultModel: 'm' },
      env,
    )
  const [first, second] = [add(), add()]
  // Renaming makes the second one the last changed, which puts it first in the list but must not
  // make it the default.
  updateModelProvider(db, { id: second.id, name: 'Renamed' }, env)
  expect(resolveWorkloadCredential(db, 'daily_driver')?.provider.id).toBe(first.id)
  expect(listWorkloadProfileStates(db)[0]).toMatchObject({ source: 'none', servingId: first.id })
  setWorkloadModelOverride(db, { profile: 'daily_driver', providerId: second.id })
  // A choice for the daily driver also serves the jobs that have none of their own.
  expect(listWorkloadProfileStates(db).map(({ servingId }) => servingId)).toEqual(Array(3).fill(second.id))
  // What was said to the first one is no business of the second.
  const conversation = { providerId: first.id, modelId: 'm' }
  expect(resolveAsideCredential(db, conversation)?.provider.id).toBe(first.id)
  // Only a choice made for the easy job itself takes an aside away from its conversation's
  // provider.
  setWorkloadModelOverride(db, { profile: 'easy', providerId: second.id })
  expect(resolveAsideCredential(db, conversation)?.provider.id).toBe(second.id)
})
