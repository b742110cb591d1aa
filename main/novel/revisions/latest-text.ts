import { type ChapterDocuments, findProseBaselineConflict } from '../documents/index.ts'

/** So often an author may press a key between the copy and the write. */
const MAX_ATTEMPTS = 20

/**
 * Lets `write` copy a chapter's row and write over its text, and leaves the row as that write has made it. It expects the
 * given revision of the text; where somebody has written since, the copy would lack those words, and it is called anew.
 */
export async function writeOverLatestText<T>(
  documents: ChapterDocuments,
  chapterId: string,
  write: (expectedBodyRevision: number) => Promise<T>,
): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    const expected = await documents.storeLiveBody(chapterId)
    try {
      const written = await write(expected)
      await documents.storeLiveBody(chapterId)
      return written
    } catch (error) {
      if (!findProseBaselineConflict(error) || attempt === MAX_ATTEMPTS) throw error
    }
  }
}
