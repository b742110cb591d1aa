/*
 * Registers the IPC answers through which a conversation's unfinished drafts and left texts are
 * listed, described and discarded. Each request is checked against a schema first and carries the
 * session id, which is handed on to the store functions with any draft id. Listing goes through
 * read access and discarding through write access, while describing a left draft takes the
 * database itself.
 */
import { z } from 'zod'
import { answer } from '../../../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../../../runtime/index.ts'
import { describeLeftDraft, discardLeftDraft } from '../../documents/earlier/drafts.ts'
import { listLeftTexts } from '../../documents/earlier/left-texts.ts'
import { discardDraft, listOpenDrafts } from './drafts.ts'

const id = z.string().min(1).max(128)

/** What a conversation has begun to note down of chapters, and not finished. */
export function answerDrafts(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  // Drafts that are up to date are left out of this list.
  answer('aiAssistantListDrafts', z.object({ sessionId: id }), ({ sessionId }) =>
    read((db) =>
      listOpenDrafts(db, sessionId)
        .filter(({ isUpToDate }) => !isUpToDate)
        .map(({ id: draftId, projectId, chapterId, title, number: orderIndex }) => ({
          draftId,
          projectId,
          chapterId,
          title,
          orderIndex,
        })),
    ),
  )
  answer('aiAssistantDiscardDraft', z.object({ sessionId: id, draftId: id }), ({ sessionId, draftId }) =>
    write((db) => {
      // The request doesn't say which of the two kinds of draft its id means, so both discards are
      // called with it, inside one write.
      discardDraft(db, sessionId, draftId)
      discardLeftDraft(db, { sessionId, id: draftId })
    }),
  )
  answer('aiAssistantDescribeLeftDraft', z.object({ sessionId: id, draftId: id }), ({ sessionId, draftId }) =>
    describeLeftDraft(getDatabase(), { sessionId, id: draftId }),
  )
  answer('aiAssistantListLeftTexts', z.object({ sessionId: id }), ({ sessionId }) =>
    read((db) =>
      listLeftTexts(db, sessionId).map(({ id: textId, kind, title, text, canDiscard }) => ({
        id: textId,
        kind,
        title,
        text,
        canDiscard,
      })),
    ),
  )
}
