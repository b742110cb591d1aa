import { expect, test } from 'vitest'
import { answerRequest, type Page } from '../../ipc/index.ts'
import { accountRuntime, LocalDatabase } from '../../runtime/index.ts'
import { registerAppPreferencesHandlers } from './handlers.ts'
import { connectPreferencePorts } from './ports.ts'
import { getAppPreferences } from './store.ts'

const ORIGIN = 'https://pages.invalid'
const page: Page = { id: 'p', windowId: 'w', push: () => {}, onGone: () => () => {} }

test('whoever acts on a preference hears of it once it is kept, and of no other', async () => {
  accountRuntime.select('lin')
  const database = new LocalDatabase(':memory:')
  registerAppPreferencesHandlers(() => database)
  const heard: unknown[] = []
  const kept = () => database.read(getAppPreferences)
  connectPreferencePorts({
    cloudSyncChanged: () => heard.push(['sync', kept().cloudSyncEnabled]),
    reconcileAutomaticUpdates: (isEnabled) => heard.push(['updates', isEnabled]),
  })
  const patch = (input: object) =>
    answerRequest(
      {
        channel: 'appPreferencesUpdate',
        args: [{ accountGeneration: accountRuntime.generation }, input],
        url: `${ORIGIN}/`,
        page,
      },
      ORIGIN,
    )
  await patch({ dailyWordTarget: 500 })
  expect(heard).toEqual([])
  await patch({ cloudSyncEnabled: false, autoUpdateEnabled: false })
  expect(heard).toEqual([
    ['sync', false],
    ['updates', false],
  ])
  database.close()
})
