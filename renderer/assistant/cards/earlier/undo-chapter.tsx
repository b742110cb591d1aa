import { isRecord } from '../../../../shared/json.ts'
import { quillVane, useRead } from '../../../shell/index.ts'
import { textOf } from '../result.ts'
import { WayBack } from '../reviews/undo-row.tsx'
import { useWayBack } from '../reviews/use-undo.ts'
import type { Told } from './changes.ts'

/** What a write of a chapter has left behind to be undone by. */
interface UndoReceipt {
  chapterId: string
  /** The copy that was taken before it. */
  revisionId: string
  /** How often the chapter had been changed when it was done. */
  bodyRevision: number
}

export function undoReceiptOf({ result }: Told): UndoReceipt | undefined {
  const receipt = result.status === 'committed' ? result.details : result
  const { chapterId, revisionId, bodyRevision } = isRecord(receipt) ? receipt : {}
  const isWhole = Number.isInteger(bodyRevision) && Number(bodyRevision) >= 0
  return textOf(chapterId) && textOf(revisionId) && isWhole
    ? { chapterId: String(chapterId), revisionId: String(revisionId), bodyRevision: Number(bodyRevision) }
    : undefined
}

/** The way back from a written chapter, as long as the text from before it is kept. */
export function UndoChapter({ receipt: { chapterId, ...receipt } }: { receipt: UndoReceipt }) {
  const { value: copies } = useRead(
    `chapter-copies:${chapterId}`,
    () => quillVane.listChapterRevisions({ chapterId }),
    { shows: ['prose'] },
  )
  const undo = useWayBack(() => quillVane.restoreChapterRevision(receipt))
  return <WayBack undo={undo} canUndo={copies?.some(({ id }) => id === receipt.revisionId) ?? false} />
}
