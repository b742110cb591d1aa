import type { SkillDetail, SkillDraft } from '../../../shared/skills/index.ts'
import { handOverUnsaved, quillVane } from '../../shell/index.ts'

/**
 * Makes a skill once, however often its author has to ask for it. `keepId` keeps with its texts the id under which they are
 * sent, until they are answered or changed; `sentId` is what it has kept.
 */
export async function makeSkill(
  draft: SkillDraft,
  sentId: string | undefined,
  keepId: (id: string | undefined) => void,
): Promise<SkillDetail> {
  const id = sentId ?? crypto.randomUUID()
  keepId(id)
  // On the disk before the skill is: after a crash in between, it would be made again.
  await handOverUnsaved()
  try {
    return await quillVane.createAgentSkill({ id, ...draft })
  } catch (error) {
    // Refused: nothing was made.
    if (error instanceof Error && 'code' in error) keepId(undefined)
    throw error
  }
}
