import type { ManuscriptSource } from '../../../shared/novel/index.ts'
import { refusalReason } from './import-failure.ts'

type Manuscript = { source: ManuscriptSource } | { sourceId: string }

/**
 * Long manuscripts take a while to the main process, which therefore keeps the last one: only its id is sent from
 * then on, and the text again only when the main process has it no more.
 */
export function createManuscriptSender() {
  let held: { source: ManuscriptSource; sourceId: string } | undefined
  return {
    noteHeld(source: ManuscriptSource, sourceId: string) {
      held = { source, sourceId }
    },
    async send<Answer>(
      source: ManuscriptSource,
      request: (manuscript: Manuscript) => Promise<Answer>,
      isStillWanted: () => boolean,
    ): Promise<Answer> {
      if (held?.source !== source) return request({ source })
      try {
        return await request({ sourceId: held.sourceId })
      } catch (error) {
        if (refusalReason(error) !== 'outdated_preview' || !isStillWanted()) throw error
        return request({ source })
      }
    },
  }
}
