import type { ReviewErrorCode } from '../../../shared/review/index.ts'
import { AppIpcError, broadcastToAllWindows } from '../../ipc/index.ts'
import {
  gatewayModelIdOf,
  getModelProviderCredential,
  type ModelProviderCredential,
  ModelRunError,
  StreamAdmissionError,
} from '../../models/index.ts'
import {
  accessToWords,
  fetchTextsBefore,
  type ProposedFinding,
  requireChapterDocumentService,
} from '../../novel/index.ts'
import { type Connection, type LocalDatabase, warnErrorMetadata } from '../../runtime/index.ts'
import { authService, getAppPreferences } from '../../shell/index.ts'
import { findChapterAnchorRow } from '../../story/index.ts'
import { clampSeverity, type RawFinding } from './answer.ts'
import { hasScannedInput, placeFindings, recordChapterFindings, reopenReturnedFindings } from './findings.ts'
import { buildConsistencyReviewInput, type ConsistencyReviewInput, listEarlierChapters } from './input.ts'
import { awaitRest, CHAPTER_NOT_FOUND, findReviewJob, finishJob, type ReviewJob } from './jobs.ts'

/** In less there is nothing to compare. */
const MIN_REVIEWABLE_CHARS = 200

/** The model can't be asked now. The review stays to be done. */
export class NotNowError extends Error {
  override name: string = 'NotNowError'
}

/** Nobody is signed in at the backend, whose model is to be asked. Others can be. */
export class SignedOutError extends NotNowError {
  override name = 'SignedOutError'
}

/** Reads the chapter when the model's turn has come. Answers null when there is nothing to ask by then. */
export type AskForFindings = (
  credential: ModelProviderCredential & { apiKey: string },
  job: ReviewJob,
  readInput: () => Promise<ConsistencyReviewInput | null>,
) => Promise<(RawFinding | null)[] | null>

/** Reviews one chapter. No transaction waits for the model, so all may have changed by the time it answers. */
export async function executeJob(
  database: LocalDatabase,
  job: ReviewJob,
  ask: AskForFindings,
): Promise<void> {
  const finish = (end: Parameters<typeof finishJob>[2]) =>
    database.writeTransaction((db) => finishJob(db, job.id, end))

  const atFirst = await prepare(database, job)
  if (!atFirst) return
  const { providerId, modelId } = job
  if (providerId === null || modelId === null) return finish({ status: 'no_model_provider' })

  let input = atFirst
  /** As they were numbered when the model read of them. */
  let earlier: ReadonlyMap<number, string> | undefined
  const readInput = async () => {
    const now = await prepare(database, job)
    if (now) input = now
    earlier = database.read((db) => listEarlierChapters(db, job))
    return now
  }
  let findings: ProposedFinding[]
  try {
    const credential = database.read((db) => getModelProviderCredential(db, { providerId, modelId }))
    const { apiKey } = credential
    if (!apiKey) return await finish({ status: 'missing_credential' })
    const answer = await ask({ ...credential, apiKey }, job, readInput)
    if (!answer) return
    findings = readAnswer(input, earlier, answer)
  } catch (error) {
    if (error instanceof NotNowError) throw error
    const { reviewInputHash, chapterContentHash } = input
    const failureDetail = failureCodeOf(error)
    return finish({ status: 'review_failed', failureDetail, reviewInputHash, chapterContentHash })
  }
  await commit(database, job, input, findings)
}

/** What the model is to read. Null when it need not be asked: then the review has ended, or waits for its chapter's rest. */
async function prepare(database: LocalDatabase, job: ReviewJob): Promise<ConsistencyReviewInput | null> {
  const finish = async (end: Parameters<typeof finishJob>[2]) => {
    await database.writeTransaction((db) => finishJob(db, job.id, end))
    return null
  }
  if (database.read((db) => findReviewJob(db, job.id))?.status !== 'pending') return null
  if (!database.read(isReviewEnabled)) return finish({ status: 'skipped_disabled' })
  // A computer can be offline for long, and then nobody is signed in at the backend.
  const isWithBackend = gatewayModelIdOf(job.providerId ?? '') !== undefined
  if (isWithBackend && !authService().getAccessToken()) throw new SignedOutError()
  const input = await readChapter(database, job)
  if (!input) return finish(CHAPTER_GONE)
  const { reviewInputHash, chapterContentHash } = input
  if (job.chapterContentHash !== null && job.chapterContentHash !== chapterContentHash) {
    await database.writeTransaction((db) => awaitRest(db, job, chapterContentHash))
    return null
  }
  const read = { reviewInputHash, chapterContentHash }
  if (input.chapterText.length < MIN_REVIEWABLE_CHARS)
    return finish({ status: 'completed', failureDetail: 'skipped_empty', ...read })
  if (!database.read((db) => hasScannedInput(db, job.chapterId, reviewInputHash))) return input
  await database.writeTransaction((db) => {
    const isNews = reopenReturnedFindings(db, job.chapterId, chapterContentHash)
    finishJob(db, job.id, {
      status: 'completed',
      ...(!isNews && { failureDetail: 'already_scanned' }),
      ...read,
    })
  })
  return null
}

const CHAPTER_GONE = { status: 'review_failed', failureDetail: CHAPTER_NOT_FOUND } as const
const isReviewEnabled = (connection: Connection) => getAppPreferences(connection).consistencyReviewEnabled

/** With the chapter as its author sees it. */
async function readChapter(
  database: LocalDatabase,
  { projectId, chapterId, planSnapshot }: ReviewJob,
): Promise<ConsistencyReviewInput | null> {
  if (!database.read((db) => findChapterAnchorRow(db, projectId, chapterId))) return null
  // First, since it can take a while.
  await fetchTextsBefore(database, { projectId, chapterId })
  const { plainText } = await requireChapterDocumentService().getLiveBody(chapterId)
  return accessToWords(() => database).read((db) =>
    buildConsistencyReviewInput(db, { projectId, chapterId, planSnapshot, plainText }),
  )
}

/** A model that has named something, of which nothing can be found in the chapter, has not found it sound. */
function readAnswer(
  input: ConsistencyReviewInput,
  earlier: ReadonlyMap<number, string> | undefined,
  answer: readonly (RawFinding | null)[],
): ProposedFinding[] {
  const proposed = answer
    .filter((finding) => finding !== null)
    .map(({ severity, evidence: { chapter, note }, ...finding }) => ({
      ...finding,
      severity: clampSeverity(severity),
      evidence: { chapterId: earlier?.get(chapter ?? Number.NaN) ?? null, note },
    }))
  const placed = placeFindings(input.chapterText, proposed)
  if (answer.length > 0 && placed.length === 0)
    throw new ModelRunError('unusable_answer', 'Nothing of what the model quotes stands in the chapter.')
  return placed
}

async function commit(
  database: LocalDatabase,
  job: ReviewJob,
  { reviewInputHash }: ConsistencyReviewInput,
  findings: ProposedFinding[],
): Promise<void> {
  const { id, projectId, chapterId, planSnapshot } = job
  const isLive = database.read((db) => findChapterAnchorRow(db, projectId, chapterId)) !== null
  const body = isLive ? await requireChapterDocumentService().getLiveBody(chapterId) : undefined
  const isRecorded = await database.writeTransaction((db) => {
    if (findReviewJob(db, id)?.status !== 'pending') return false
    if (!isReviewEnabled(db)) {
      finishJob(db, id, { status: 'skipped_disabled' })
      return false
    }
    const { plainText } = body ?? {}
    const now = buildConsistencyReviewInput(db, { projectId, chapterId, planSnapshot, plainText })
    if (!now) {
      finishJob(db, id, CHAPTER_GONE)
      return false
    }
    const { chapterContentHash, chapterText, anchorOrderIndex } = now
    if (now.reviewInputHash !== reviewInputHash) {
      awaitRest(db, job, chapterContentHash)
      return false
    }
    recordChapterFindings(db, {
      projectId,
      chapterId,
      chapterContentHash,
      chapterText,
      reviewedChapterOrder: anchorOrderIndex,
      reviewInputHash,
      findings,
    })
    finishJob(db, id, { status: 'completed', reviewInputHash, chapterContentHash })
    return true
  })
  if (isRecorded)
    broadcastToAllWindows('consistencyFindingsUpdated', { projectId, chapterId, reviewInputHash })
}

/** Why a model has failed, as pages say it. */
export function failureCodeOf(error: unknown): ReviewErrorCode {
  if (error instanceof ModelRunError) return error.code
  if (error instanceof StreamAdmissionError)
    return error.code === 'provider_response_time_limit' ? error.code : 'output_limit'
  // The author has deleted the provider since.
  if (error instanceof AppIpcError && error.code === 'NOT_FOUND') return 'model_unavailable'
  warnErrorMetadata('[review] A model could not be asked', error)
  return 'unknown_error'
}
