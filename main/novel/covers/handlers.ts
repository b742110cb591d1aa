import { z } from 'zod'
import { MEDIA_SCHEME } from '../../../shared/media/index.ts'
import type { ProjectRecord } from '../../../shared/novel/index.ts'
import { IPC_ERROR_TOKENS } from '../../../shared/requests/index.ts'
import { AppIpcError, parseIpcInput, registerAllowedIpcHandler } from '../../ipc/index.ts'
import type { DatabaseAccessor, LocalDatabase } from '../../runtime/index.ts'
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

const id = z.string().trim().min(1).max(200)
const stagedToken = z.string().regex(/^[0-9a-f]{32}$/)
const stageInput = z.strictObject({ purpose: z.enum(['project-cover', 'asset-cover']) })
const discardInput = z.strictObject({ stagedToken })
const commitInput = z.strictObject({ projectId: id, stagedToken })
const pointerInput = z.strictObject({
  id,
  coverUrl: z.string().max(2000).startsWith(`${MEDIA_SCHEME}://`).nullable(),
})

export function registerCoverHandlers(getDatabase: DatabaseAccessor): void {
  registerStagingHandlers()
  registerAllowedIpcHandler('mediaCommitProjectCover', async (_event, input) => {
    const { projectId, stagedToken: token } = parseIpcInput(commitInput, input)
    const database = getDatabase()
    const { overQuota } = await runCoverCommit(database, {
      stagedToken: token,
      localCommit: () => commitStagedProjectCover(projectId, token),
      replacePointer: (connection, url) => replaceProjectCover(connection, projectId, url).previous,
    })
    return { ...readProject(database, projectId), overQuota }
  })
  registerAllowedIpcHandler('projectUpdateCover', async (_event, input) => {
    const { id: projectId, coverUrl } = parseIpcInput(pointerInput, input)
    const database = getDatabase()
    const { previous, project } = await database.writeTransaction((connection) =>
      replaceProjectCover(connection, projectId, coverUrl),
    )
    await removePreviousOwnedCover(database, previous, coverUrl)
    return project
  })
  registerAllowedIpcHandler('mediaUploadStatus', () =>
    getDatabase().read((connection) => ({
      pending: countMediaUploadsByStatus(connection, 'pending'),
      failed: countMediaUploadsByStatus(connection, 'failed'),
    })),
  )
  registerAllowedIpcHandler('mediaRetryUploads', async () => ({
    retried: await getDatabase().enqueueWrite((connection) => retryFailedMediaUploads(connection)),
  }))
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
  registerAllowedIpcHandler('mediaStageUploadedImage', ({ page }, input) => {
    const { purpose } = parseIpcInput(stageInput, input)
    const extensions = Object.keys(ALLOWED_IMAGE_EXTENSIONS).map((extension) => extension.slice(1))
    return stageUploadedImage(purpose, async () => {
      const [file] = await application.chooseFiles({ extensions }, page.windowId)
      return file
    })
  })
  registerAllowedIpcHandler('mediaDiscardStagedImage', (_event, input) =>
    discardStagedImage(parseIpcInput(discardInput, input).stagedToken),
  )
}
