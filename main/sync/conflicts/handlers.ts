/*
 * Checks what the window asks about conflicts and recovery entries, and passes it on to the
 * functions that do the work, inside a read or a write of the database. The schemas are strict, so
 * a request with an unknown key is refused before the database is touched. Only the export goes
 * further: it reads the text, asks for a path and then writes the file.
 */
import { z } from 'zod'
import { CONFLICT_CHOICES } from '../../../shared/sync/conflicts.ts'
import { answer } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor, writeDurableFile } from '../../runtime/index.ts'
import { applicationPorts } from '../../shell/index.ts'
import { listSyncConflicts, readSyncConflict, resolveSyncConflict } from './conflicts.ts'
import { exportOfRecovery, listSyncRecovery, previewSyncRecovery } from './recovery-entries.ts'

const offset = z.number().int().min(0).max(1_000_000).optional()
const id = z.string().min(1).max(128)
const named = z.strictObject({ id })
const decision = z.strictObject({
  id,
  evidenceId: z.string().max(128),
  choice: z.enum(CONFLICT_CHOICES),
  mergedJson: z
    .string()
    .max(1024 ** 2)
    .optional(),
})

export function registerConflictHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  answer('syncConflictList', z.strictObject({ offset }).optional(), (page) =>
    read((connection) => listSyncConflicts(connection, page?.offset)),
  )
  // Needs write access although it reads: a question in which no readable text differs is settled
  // on the spot.
  answer('syncConflictRead', named, (conflict) =>
    write((connection) => readSyncConflict(connection, conflict.id)),
  )
  answer('syncConflictResolve', decision, (made) =>
    write((connection) => resolveSyncConflict(connection, made)),
  )
  answer(
    'syncRecoveryList',
    z.strictObject({ offset, limit: z.number().int().min(1).max(101).optional() }),
    (page) => read((connection) => listSyncRecovery(connection, page.offset, page.limit)),
  )
  answer('syncRecoveryPreview', named, (entry) =>
    read((connection) => previewSyncRecovery(connection, entry.id)),
  )
  // The text is read before the dialog opens, so a missing entry asks for no path. Such an entry
  // and a dismissed dialog both answer saved: false.
  answer('syncRecoveryExport', named, async (entry, { page }) => {
    const text = read((connection) => exportOfRecovery(connection, entry.id))
    const path =
      text !== undefined &&
      (await applicationPorts.application?.chooseSavePath(
        { suggestedName: 'larkspindle-recovery.json', extension: 'json' },
        page.windowId,
      ))
    if (!path || text === undefined) return { saved: false }
    await writeDurableFile(path, Buffer.from(text))
    return { saved: true }
  })
}
