import { expect, test } from 'vitest'
import type { StorageTrouble } from '../../../../../shared/requests/index.ts'
import type { SaveState } from '../../../../editor/index.ts'
import { describeSave } from './describe-save.ts'

const SAVED_AT = new Date(2031, 3, 9, 21, 7).getTime()

test.each<[SaveState, number | null, string, StorageTrouble?]>([
  ['idle', null, 'editor.footer.localNotSaved'],
  ['idle', SAVED_AT, 'editor.footer.localSavedAt 21:07'],
  ['dirty', SAVED_AT, 'editor.footer.localNotSaved'],
  ['saving', SAVED_AT, 'editor.footer.saving'],
  ['overdue', SAVED_AT, 'editor.footer.localNotSaved'],
  ['saved', SAVED_AT, 'editor.footer.localSavedAt 21:07'],
  ['error', SAVED_AT, 'editor.footer.saveFailed editor.footer.recoveryRequired'],
  ['error', SAVED_AT, 'editor.footer.saveFailed editor.footer.diskFull', 'full'],
])('%s, saved at %s', (saveState, lastLocalSaveAt, expected, storageTrouble) => {
  const { text } = describeSave(
    { saveState, lastLocalSaveAt, storageTrouble, recoveryRequired: saveState === 'error' },
    (key, values = {}) => [key, ...Object.values(values)].join(' '),
    'en-US',
  )
  expect(text).toBe(expected)
})
