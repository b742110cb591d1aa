/*
 * Stages a book file, derives its names and commits it, all behind one hook. An effect stages the
 * chosen file and stores the outcome together with that file; preview, names and messages are then
 * derived from this pair and from what the author typed. A commit needs a ready stage, because it
 * hands on the stagingId. Changing the file or unmounting gives the stage up, whether it is still
 * running or done.
 */
import { useEffect, useState } from 'react'
import {
  BOOK_AUTHOR_MAX_CHARS,
  BOOK_TITLE_MAX_CHARS,
  REFERENCE_MAX_FILE_BYTES,
  type ReferenceImportFailure,
  type ReferenceSourceSummary,
  type StagedReference,
} from '../../../../shared/research/index.ts'
import { cutText } from '../../../../shared/text/index.ts'
import { type MessageKey, quillVane, useAction } from '../../../shell/index.ts'

/** Some libraries write all that they know of a book into the name of its file. */
const nameOf = ({ name }: File) => name.replace(/\.(?:txt|md|epub|docx)$/i, '')

const isTooLarge = ({ size }: File) => size > REFERENCE_MAX_FILE_BYTES

/**
 * An oversized file does not get its text from here: stage reports it as document_too_large, but
 * refusalKey looks at the size first and says tooLarge instead of tooLong.
 */
const REFUSALS: Record<ReferenceImportFailure, MessageKey> = {
  unsupported_format: 'ai.assistant.attachments.unsupported',
  encrypted_document: 'ai.assistant.attachments.locked',
  unsafe_archive: 'ai.assistant.attachments.damaged',
  invalid_document: 'ai.assistant.attachments.damaged',
  document_too_large: 'ai.assistant.books.tooLong',
  timed_out: 'ai.assistant.books.tooLong',
  empty_document: 'ai.assistant.attachments.empty',
  cancelled: 'ai.assistant.attachments.failed',
}

/** From the file to the book that the assistant can read. Whatever its author leaves behind is given up. */
export function useReferenceImport(given: File, onImported: (source: ReferenceSourceSummary) => void) {
  const [file, setFile] = useState(given)
  /** What the author has written; until then the book says itself who it is. */
  const [ownTitle, setTitle] = useState<string>()
  const [ownAuthor, setBookAuthor] = useState<string>()
  const [found, setFound] = useState<{ file: File; staged: StagedReference }>()
  // Each run has its own requestId, because a stage that is still running has no stagingId yet and
  // can only be cancelled by its request. Once a ready preview has come, it is discarded by its
  // stagingId.
  useEffect(() => {
    const requestId = crypto.randomUUID()
    let isWanted = true
    let stagingId: string | undefined
    const giveUp = async () => {
      if (stagingId) await quillVane.discardReferenceStage({ stagingId })
      else await quillVane.cancelReferenceStage({ requestId })
    }
    const load = async () => {
      // A rejected call becomes an ordinary failure, so that reading ends and a message appears.
      const staged = await stage(file, requestId).catch((): StagedReference => ({
        status: 'failed',
        reason: 'cancelled',
      }))
      if (staged.status === 'ready') stagingId = staged.preview.stagingId
      if (isWanted) setFound({ file, staged })
      else await giveUp()
    }
    void load()
    return () => {
      isWanted = false
      // What nobody takes in goes with the page in any case.
      giveUp().catch(() => {})
    }
  }, [file])

  // After a change of file the old result is still in state. Comparing the file keeps it from
  // showing under the new one, and undefined here is what counts as reading.
  const staged = found?.file === file ? found.staged : undefined
  const preview = staged?.status === 'ready' ? staged.preview : undefined
  const known = preview?.known
  // Only undefined falls back: a title that the author has emptied stays empty and blocks the
  // commit. If the preview has no title, "Tides.EPUB" gives "Tides".
  const title = ownTitle ?? cutText(preview?.title ?? nameOf(file), BOOK_TITLE_MAX_CHARS)
  const bookAuthor = ownAuthor ?? cutText(preview?.bookAuthor ?? '', BOOK_AUTHOR_MAX_CHARS)
  const names = known ?? { title: title.trim(), bookAuthor: bookAuthor.trim() }
  const commit = useAction(async () => {
    if (!preview) return
    const { stagingId } = preview
    const { title: name, bookAuthor: author } = names
    const reattach = known && { reattachRevisionId: known.revisionId }
    onImported(
      await quillVane.commitReferenceSource({ stagingId, title: name, bookAuthor: author, ...reattach }),
    )
  }, 'common.actionFailed')
  return {
    file,
    changeFile: (picked: File) => {
      setFile(picked)
      setTitle(undefined)
      setBookAuthor(undefined)
      commit.clearError()
    },
    title: known?.title ?? title,
    setTitle,
    bookAuthor: known?.bookAuthor ?? bookAuthor,
    setBookAuthor,
    /** The same text was brought before, and goes on under its name. */
    isKnown: known !== undefined,
    preview,
    isReading: staged === undefined,
    refusalKey: isTooLarge(file)
      ? 'ai.assistant.attachments.tooLarge'
      : staged?.status === 'failed'
        ? REFUSALS[staged.reason]
        : undefined,
    canCommit: preview !== undefined && names.title !== '' && !commit.isPending,
    commit,
  }
}

async function stage(file: File, requestId: string): Promise<StagedReference> {
  if (isTooLarge(file)) return { status: 'failed', reason: 'document_too_large' }
  return quillVane.stageReferenceSource({ kind: 'file', name: file.name, bytes: file, requestId })
}
