/*
 * Plays one story against a database in memory: a ModelRoom learns a window from a refusal, the
 * author then sets another one, and the room's next report of usage must not bring the old one
 * back. Each step builds on what the one before has stored, so their order matters.
 */
import { expect, onTestFinished, test } from 'vitest'
import { askAsPage } from '../../ipc/ask-as-page.ts'
import { clearAccountIpcHandlers } from '../../ipc/index.ts'
import {
  getModelProviderCredential,
  ModelRunError,
  modelsSubsystem,
  sealKeysWith,
} from '../../models/index.ts'
import { accountRuntime, LocalDatabase } from '../../runtime/index.ts'
import { ModelRoom } from './model-room.ts'

test('a conversation takes no window back that its author has corrected meanwhile', async () => {
  accountRuntime.select('mei')
  sealKeysWith({ encrypt: (text) => Buffer.from(text), decrypt: (bytes) => Buffer.from(bytes).toString() })
  const database = new LocalDatabase(':memory:')
  modelsSubsystem.registerProviderHandlers!(() => database)
  onTestFinished(() => {
    clearAccountIpcHandlers()
    database.close()
  })
  const mine = { name: 'Mine', type: 'custom', baseUrl: 'https://models.com/v1', apiKey: 'k' } as const
  const { id: providerId } = await askAsPage('modelProviderCreate', { ...mine, defaultModel: 'm' })
  const credentialNow = () =>
    database.read((db) => getModelProviderCredential(db, { providerId, modelId: 'm' }))
  // The room is made from the credential as it was before the author's correction, and it lives on
  // past that change.
  const room = new ModelRoom(database, credentialNow())
  // Without a number it may have been something else that was refused.
  const refusal = new ModelRunError('context_budget_exceeded', 'HTTP 413')
  expect(await room.hearRefusal(9000, refusal)).toBe(true)
  expect(credentialNow().provider.learnedSizes).toEqual({})

  const sizes = { windowTokens: 7000 }
  await room.hearRefusal(9000, new ModelRunError('context_budget_exceeded', 'Too long', { sizes }))
  expect(credentialNow().provider.learnedSizes).toEqual({ m: sizes })

  await askAsPage('modelProviderUpdate', { id: providerId, contextWindowTokens: 32_000 })
  await room.hearUsage(4000, { promptTokens: 6000, completionTokens: 9 }, false)
  // 6000 real tokens for an estimate of 4000 give 1.5. The learned 7000 is gone, and the later
  // report has not brought it back.
  expect(credentialNow().provider.learnedSizes).toEqual({ m: { tokensPerEstimate: 1.5 } })
})
