/*
 * Applies a batch of edits to the draft of a settlement and leaves the ledger alone. Reading the
 * draft, changing it and saving it as YAML happen in one write callback, and the answer tells
 * which records still wait for a decision.
 */
import type { ToolScope } from '../../../assistant/index.ts'
import { defineTool } from '../../catalogue/tool.ts'
import { serializeDocumentYaml } from '../../yaml/parse.ts'
import { resolveStoryChangeHandles } from '../references.ts'
import { readStaged, stageChanges, stagedChanges, undecidedItems } from './changeset-text.ts'
import { draftPath, readDraft, saveDraft } from './drafts.ts'

export const stageChapterStoryChange = (scope: ToolScope) =>
  defineTool({
    description:
      'Change the draft of prepare_chapter_sync: ref, ops (set, append or remove one record by section and index) and keep (indexes of records that still hold). Indexes mean the draft before this call; all changes apply or none. When no record is undecided, call sync_chapter_story in your next step.',
    input: stagedChanges,
    run: (input, context) =>
      context.write((connection) => {
        const draft = readDraft(connection, scope, input.ref)
        // Handles in each change are resolved before it enters the draft; reading the draft as a
        // document turns what is stored into handles again.
        const staged = stageChanges(
          readStaged(draft.content),
          input,
          (change) => resolveStoryChangeHandles(connection, scope, change) as typeof change,
        )
        saveDraft(connection, draft, serializeDocumentYaml(staged))
        // The items come grouped, so {events: [0, 2], states: [1]} counts as 3 undecided. At 0 the
        // positions are left out of the answer.
        const at = undecidedItems(staged)
        const undecided = Object.values(at).flat().length
        return {
          ok: true,
          status: 'staged',
          kind: 'chapter-sync',
          draftPath: draftPath(draft.id),
          undecided,
          modelView: { staged: true, undecided, ...(undecided && { at }) },
        }
      }),
  })
