/*
 * Answers the pages' requests about skills and about which novels follow them. Each request goes
 * through a zod schema, then into one read or one writeTransaction, where functions from the
 * store, bindings and writes do the work. The schemas check shape and rough size, and the finer
 * rules stay with those functions. The sync status is no part of what the store reads: it is added
 * for a single skill, an updated skill and each binding, while the plain list goes out without it.
 */
import { z } from 'zod'
import { SKILL_AGENTS, type SkillDetail, type SkillRequests } from '../../shared/skills/index.ts'
import { LANGUAGES } from '../../shared/text/index.ts'
import { answer } from '../ipc/index.ts'
import type { Connection, DatabaseAccessor } from '../runtime/index.ts'
import {
  activateSkillForProject,
  countProjectsBoundToSkill,
  deactivateSkillForProject,
  listSkillBindings,
} from './bindings/bindings.ts'
import { listSessionCommands } from './bindings/session-skills.ts'
import { resolveTurnSkills } from './bindings/turn-skills.ts'
import { findNameOfCopy } from './copies/record-copy.ts'
import { getUserSkillSyncStatus } from './copies/sync-status.ts'
import { skillPorts } from './ports.ts'
import { restoreBuiltInAgentSkill } from './shipped/seed-skills.ts'
import { getAgentSkillById, listAgentSkills } from './store/read-skills.ts'
import { createAgentSkill, deleteAgentSkill, updateAgentSkill } from './writes/author-skills.ts'

/**
 * Used with satisfies, so that a schema that drifts from SkillRequests fails to compile, while the
 * handler still gets the schema's own inferred type.
 */
type InputOf<K extends keyof SkillRequests> = z.ZodType<SkillRequests[K]['input']>

const id = z.string().min(1).max(200)
/** What the author reads. */
const language = z.enum(LANGUAGES).optional()
/** The stores say what is too long, and how long it may be. */
const text = z.string().max(200_000)
/**
 * An empty list passes here, but one agent outside SKILL_AGENTS refuses the whole request.
 */
const targetAgents = z.array(z.enum(SKILL_AGENTS))
const references = z.array(z.object({ name: text, description: text, bodyMarkdown: text })).max(100)

const createInput = z.object({
  id: id.optional(),
  name: text,
  displayName: text.optional(),
  description: text,
  bodyMarkdown: text,
  targetAgents,
  canAutoTrigger: z.boolean().optional(),
  canCommand: z.boolean().optional(),
  enabled: z.boolean().optional(),
  references: references.optional(),
  category: text.optional(),
  containsUserProse: z.boolean().optional(),
}) satisfies InputOf<'agentSkillCreate'>

/**
 * The name, category, canAutoTrigger and canCommand can be given on creation only. z.object drops
 * keys that it doesn't list from its result, so a page that sends them with an update changes
 * nothing by it.
 */
const updateInput = z.object({
  id,
  enabled: z.boolean().optional(),
  targetAgents: targetAgents.optional(),
  description: text.optional(),
  bodyMarkdown: text.optional(),
  displayName: text.optional(),
  containsUserProse: z.boolean().optional(),
  references: references.optional(),
  textHash: text.optional(),
  locale: z.enum(['zh-CN', 'en-US']).optional(),
}) satisfies InputOf<'agentSkillUpdate'>

/**
 * A page may ask with no input at all, and projectId may be null as well as left out, both meaning
 * no novel.
 */
const commandsInput = z
  .object({
    scopeType: z.enum(['global', 'project']).optional(),
    projectId: id.nullish(),
    sessionId: id.optional(),
    locale: language,
  })
  .or(z.undefined()) satisfies InputOf<'agentSkillListInvocableCommands'>

/**
 * Call it once at the start. getDatabase is called inside each handler and not here, so that a
 * request works on the database that is current when it comes in.
 */
export function registerAgentSkillHandlers(getDatabase: DatabaseAccessor): void {
  answer('agentSkillList', z.object({ locale: language }).or(z.undefined()), (input) =>
    getDatabase().read((connection) => listAgentSkills(connection, input?.locale)),
  )
  answer('agentSkillGet', z.object({ id, locale: language }), (input) =>
    getDatabase().read((connection) => {
      const skill = getAgentSkillById(connection, input.id, input.locale)
      // The status is looked up only for a skill that was found; otherwise the empty result goes
      // out as it is.
      return skill && withSyncStatus(connection, skill)
    }),
  )
  answer('agentSkillListInvocableCommands', commandsInput, (input) =>
    getDatabase().read((connection) => {
      // Defaults fill in only what is undefined. No input gives 'global', null and '', while {
      // projectId: 'p1' } keeps 'global' and passes 'p1' on to find the novel.
      const { scopeType = 'global', projectId = null, sessionId = '', locale } = input ?? {}
      const novelId = skillPorts.novelOfSession(connection, { sessionId, projectId })
      return listSessionCommands(connection, { scopeType, novelId }, locale)
    }),
  )
  // The id is taken out of the draft because createAgentSkill expects it in its third argument,
  // which has an id key only if the page gave one.
  answer('agentSkillCreate', createInput, ({ id: givenId, ...draft }) =>
    getDatabase().writeTransaction((connection) =>
      createAgentSkill(connection, draft, givenId === undefined ? {} : { id: givenId }),
    ),
  )
  answer('agentSkillUpdate', updateInput, (change) =>
    getDatabase().writeTransaction((connection) =>
      withSyncStatus(connection, updateAgentSkill(connection, change)),
    ),
  )
  answer('agentSkillDelete', z.object({ id }), (input) =>
    getDatabase().writeTransaction((connection) => deleteAgentSkill(connection, input.id)),
  )
  answer('agentSkillRestore', z.object({ id }), (input) =>
    getDatabase().writeTransaction((connection) => restoreBuiltInAgentSkill(connection, input.id)),
  )

  answer('agentSkillListBindings', z.object({ projectId: id, locale: language }), ({ projectId, ...input }) =>
    getDatabase().read((connection) => {
      // Resolved as for a turn of the writing agent, to learn which bound skills would be cut.
      // Only two languages are told apart here: no locale gives 'zh-CN', and 'ja-JP' gives
      // 'en-US'.
      const { truncatedBoundSkills, styles } = resolveTurnSkills(connection, {
        agent: 'writing',
        language: (input.locale ?? 'zh-CN') === 'zh-CN' ? 'zh-CN' : 'en-US',
        projectId,
      })
      const leftOut = skillPorts.findStylesLeftOut(connection, projectId, styles)
      // Read once and kept by id, so that the bindings below need no query each for their skill.
      const skills = new Map(listAgentSkills(connection, input.locale).map((skill) => [skill.id, skill]))
      return listSkillBindings(connection, projectId).map(({ resolvedSkillId, ...binding }) => {
        const skill = skills.get(resolvedSkillId ?? '') ?? null
        // The turn reports skills by name, not by id, hence the comparison by name. Without a
        // skill both flags are false.
        const isAmong = (names: string[]) => skill !== null && names.includes(skill.name)
        // The status goes by the binding's skillRef and not by skill.id, so that a skill with no
        // row here yet can still show as 'waiting'. For such a binding missingName takes the name
        // from the synced copy.
        return {
          ...binding,
          contentSyncStatus: getUserSkillSyncStatus(connection, binding.skillRef),
          skill,
          missingName: skill ? undefined : findNameOfCopy(connection, binding.skillRef),
          truncated: isAmong(truncatedBoundSkills),
          isTooLong: isAmong(leftOut),
        }
      })
    }),
  )
  answer('agentSkillBindingCount', z.object({ skillId: id }), ({ skillId }) =>
    getDatabase().read((connection) => ({ count: countProjectsBoundToSkill(connection, skillId) })),
  )
  answer(
    'agentSkillBind',
    z.object({ projectId: id, skillId: id, replaceBindingIds: z.array(id).optional() }),
    (input) => getDatabase().writeTransaction((connection) => activateSkillForProject(connection, input)),
  )
  answer(
    'agentSkillUnbind',
    z.object({ projectId: id, bindingId: id.optional(), skillId: id.optional() }),
    (input) => getDatabase().writeTransaction((connection) => deactivateSkillForProject(connection, input)),
  )
}

/**
 * Returns a new object and leaves the given one alone. The status is undefined both when sync is
 * off and when nothing stands in the way.
 */
const withSyncStatus = (connection: Connection, skill: SkillDetail): SkillDetail => ({
  ...skill,
  contentSyncStatus: getUserSkillSyncStatus(connection, skill.id),
})
