/*
 * Sends preference updates the way a page does and checks which ports hear of them, in what order,
 * and with what already stored.
 */
import { expect, test } from 'vitest'
import type { AppPreferencesPatch } from '../../../shared/preferences/requests.ts'
import { askAsPage } from '../../ipc/ask-as-page.ts'
import { accountRuntime, LocalDatabase } from '../../runtime/index.ts'
import { registerAppPreferencesHandlers } from './handlers.ts'
import { connectPreferencePorts } from './ports.ts'
import { getAppPreferences } from './store.ts'

test('whoever acts on a preference hears of it once it is kept, and of no other', async () => {
  accountRuntime.select('lin')
  const database = new LocalDatabase(':memory:')
  registerAppPreferencesHandlers(() => database)
  const heard: unknown[] = []
  // Reads the database from inside the callback, so the recorded value proves that the write came
  // before the call.
  const kept = () => database.read(getAppPreferences)
  connectPreferencePorts({
    cloudSyncChanged: () => heard.push(['sync', kept().cloudSyncEnabled]),
    reconcileAutomaticUpdates: (isEnabled) => heard.push(['updates', isEnabled]),
  })
  const patch = (input: AppPreferencesPatch) => askAsPage('appPreferencesUpdate', input)
  // No port belongs to this field, so nothing may be heard.
  await patch({ dailyWordTarget: 500 })
  expect(heard).toEqual([])
  await patch({ cloudSyncEnabled: false, autoUpdateEnabled: false })
  expect(heard).toEqual([
    ['sync', false],
    ['updates', false],
  ])
  database.close()
})
