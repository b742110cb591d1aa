import { requireChapterDocumentService } from '../../../novel/index.ts'
import { applicationPorts } from '../../../shell/index.ts'

/** Brings a chapter's row up to the last word that was typed in any window, and answers its revision. */
export async function storeLatestProse(chapterId: string): Promise<number> {
  await applicationPorts.application?.handOverTyped()
  return requireChapterDocumentService().storeLiveBody(chapterId)
}
