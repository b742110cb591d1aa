/*
 * Answers the requests about cover pictures: picking a file, making it a novel's cover or
 * discarding it, setting a cover's address directly, and reporting or retrying uploads. Commit and
 * discard both name the picked file by its staged token. Both ways to change a novel's cover go
 * through replaceProjectCover, and the previous picture is let go only after the new address is
 * written.
 */
import { z } from 'zod'
import { MEDIA_SCHEME } from '../../../shared/media/index.ts'
import type { ProjectRecord } from '../../../shared/novel/index.ts'
import { IPC_ERROR_TOKENS } from '../../../shared/requests/index.ts'
import { answer, AppIpcError, noInput } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor, type LocalDatabase } from '../../runtime/index.ts'
import {
  ALLOWED_IMAGE_EXTENSIONS,
  applicationPorts,
  commitStagedProjectCover,
  discardStagedImage,
  stageUploadedImage,
} from '../../shell/index.ts'
import { countMediaUploadsByStatus, retryFailedMediaUploads } from '../../sync/outbox/index.ts'
import { getProject } from '../projects/index.ts'
import { removePreviousOwnedCover, replaceProjectCover, runCoverCommit } from './commit-cover.ts'

/**
 * Trimming comes before the length check, so an id of nothing but spaces is refused as empty.
 */
const id = z.string().trim().min(1).max(200)
/**
 * Only lowercase hex digits pass, so a token can bring no dot or slash into a file name.
 */
const stagedToken = z.string().regex(/^[0-9a-f]{32}$/)
const stageInput = z.strictObject({ purpose: z.enum(['project-cover', 'asset-cover']) })
const discardInput = z.strictObject({ stagedToken })
const commitInput = z.strictObject({ projectId: id, stagedToken })
/**
 * Null takes the cover away. Any other value must be an address of the app's own media scheme, so
 * a web address is refused.
 */
const pointerInput = z.strictObject({
  id,
  coverUrl: z.string().max(2000).startsWith(`${MEDIA_SCHEME}://`).nullable(),
})

export function registerCoverHandlers(getDatabase: DatabaseAccessor): void {
  registerStagingHandlers()
  const { read, write } = accessTo(getDatabase)
  answer('mediaCommitProjectCover', commitInput, async ({ projectId, stagedToken: token }) => {
    // Held for the whole request, so that the novel is read back from the database it was written
    // to.
    const database = getDatabase()
    const { overQuota } = await runCoverCommit(database, {
      stagedToken: token,
      localCommit: () => commitStagedProjectCover(projectId, token),
      replacePointer: (connection, url) => replaceProjectCover(connection, projectId, url).previous,
    })
    // The commit answers only whether the quota is exceeded, so the novel is read again to include
    // its new cover.
    return { ...readProject(database, projectId), overQuota }
  })
  answer('projectUpdateCover', pointerInput, async ({ id: projectId, coverUrl }) => {
    const { previous, project } = await write((db) => replaceProjectCover(db, projectId, coverUrl))
    // Has to follow the write: before it, this novel would still count as showing the old picture,
    // and nothing would be reclaimed. Setting the same address again deletes nothing.
    await removePreviousOwnedCover(getDatabase(), previous, coverUrl)
    return project
  })
  answer('mediaUploadStatus', noInput, () =>
    read((db) => ({
      pending: countMediaUploadsByStatus(db, 'pending'),
      failed: countMediaUploadsByStatus(db, 'failed'),
    })),
  )
  answer('mediaRetryUploads', noInput, async () => ({ retried: await write(retryFailedMediaUploads) }))
}

function readProject(database: LocalDatabase, id: string): ProjectRecord {
  const project = database.read((connection) => getProject(connection, id))
  if (!project) throw new AppIpcError('NOT_FOUND', IPC_ERROR_TOKENS.notFound)
  return project
}

/** Only a program with a desktop around it can ask for a file. */
function registerStagingHandlers(): void {
  const { application } = applicationPorts
  if (!application) return
  answer('mediaStageUploadedImage', stageInput, ({ purpose }, { page }) => {
    // The keys begin with a dot, which the file dialog's list goes without: ".png" becomes "png".
    const extensions = Object.keys(ALLOWED_IMAGE_EXTENSIONS).map((extension) => extension.slice(1))
    return stageUploadedImage(purpose, async () => {
      // Only the first chosen file counts. An empty choice gives undefined.
      const [file] = await application.chooseFiles({ extensions }, page.windowId)
      return file
    })
  })
  answer('mediaDiscardStagedImage', discardInput, ({ stagedToken: token }) => discardStagedImage(token))
}
