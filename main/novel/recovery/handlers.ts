/*
 * Connects requests about the recovery copies of chapters and volumes to the functions that do the
 * work, each with the schema for its input. Lists and the preview run in a read, while restores
 * and the purge run in a write transaction, so that their several statements take effect together.
 */
import { answer } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { idInput, recoveryPageInput, restoreChapterInput } from '../inputs.ts'
import {
  listChapterRecovery,
  listVolumeRecovery,
  previewChapterRecovery,
  purgeChapterRecovery,
} from './packages.ts'
import { restoreChapterRecovery } from './restore-chapter.ts'
import { restoreVolumePackage } from './restore-volume.ts'

/**
 * The accessor is called anew inside each handler, so registering needs no open database yet.
 */
export function registerRecoveryHandlers(getDatabase: DatabaseAccessor): void {
  answer('chapterRecoveryList', recoveryPageInput, ({ offset, limit }) =>
    getDatabase().read((connection) => listChapterRecovery(connection, offset, limit)),
  )
  answer('volumeRecoveryList', recoveryPageInput, ({ offset, limit }) =>
    getDatabase().read((connection) => listVolumeRecovery(connection, offset, limit)),
  )
  answer('chapterRecoveryPreview', idInput, ({ id }) =>
    getDatabase().read((connection) => previewChapterRecovery(connection, id)),
  )
  // The id picks the copy; whatever else the input holds goes on untouched as the restore's
  // options.
  answer('chapterRecoveryRestore', restoreChapterInput, ({ id, ...options }) =>
    getDatabase().writeTransaction((connection) => restoreChapterRecovery(connection, id, options)),
  )
  answer('volumeRecoveryRestore', idInput, ({ id }) =>
    getDatabase().writeTransaction((connection) => restoreVolumePackage(connection, id)),
  )
  answer('chapterRecoveryPurge', idInput, ({ id }) =>
    getDatabase().writeTransaction((connection) => purgeChapterRecovery(connection, id)),
  )
}
