/*
 * Answers one page of the skills visible to a conversation, narrowed by the filters given. One
 * database read gathers the bound skills, the visible list and the cursor check, so a page and the
 * cursor for the next one come from the same filtered list. The cursor is tied to the filters and
 * to the list itself, and the caller goes on by sending it back with the same filters. The rows
 * carry the id, revision and flags by which a later call can pick a skill.
 */
import { z } from 'zod'
import type { SkillSummary } from '../../../shared/skills/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { novelOfSession } from '../../assistant/record/index.ts'
import { getAgentSkillById, listBoundSkillRowIds } from '../../skills/index.ts'
import { decodeCursor, encodeCursor } from '../catalogue/cursor.ts'
import { defineTool } from '../catalogue/tool.ts'
import { skillRevision } from './revision.ts'
import { isOwnSkill, listVisibleSkills, skillFinder } from './visible-skills.ts'

const CHANGED_LIST = ['STALE_CURSOR', 'Skill list changed. Start again without cursor.'] as const

export const listSkills = (scope: ToolScope) =>
  defineTool({
    description:
      'List skills: names, what they are for, whether they are on or used by this novel. category "style" has the ways of writing that a novel can take on. Only rows marked readableByName can be loaded with read_skill. Rows marked editable are the author\'s own: read and edit them as documents of kind "skill", and use ref with manage_skill for references or deletion. Follow nextCursor with unchanged filters.',
    input: z.strictObject({
      query: z.string().trim().min(1).max(100).nullish(),
      category: z.string().trim().min(1).max(50).nullish(),
      enabled: z.boolean().nullish(),
      scope: z.enum(['all', 'bound', 'bindable']).nullish(),
      cursor: z.string().nullish(),
      limit: z.int().min(1).max(30).nullish(),
    }),
    observes: 'skill',
    run({ query, category, enabled, scope: wanted, cursor, limit }) {
      return scope.database.read((connection) => {
        const bound = new Set(listBoundSkillRowIds(connection, novelOfSession(connection, scope)))
        const find = skillFinder(connection, scope)
        // Reading goes by name, and a name may lead to another skill than this row. Of two rows
        // with the same name, only the one that the finder answers can be readable, and it must
        // also be a command or one that may trigger by itself.
        const isReadable = ({ id, name, canAutoTrigger }: SkillSummary) => {
          const named = find(name)
          return named.id === id && (named.isCommand || canAutoTrigger)
        }
        const searched = query?.toLowerCase()
        // A filter that is null or undefined lets every skill through. For enabled both are tested
        // by name, because false is a filter of its own.
        const skills = listVisibleSkills(connection, scope, scope.language).filter(
          (skill) =>
            (!searched ||
              [skill.name, skill.displayName, skill.description].some((text) =>
                text?.toLowerCase().includes(searched),
              )) &&
            (!category || skill.category === category) &&
            (enabled === null || enabled === undefined || skill.enabled === enabled) &&
            (wanted !== 'bound' || bound.has(skill.id)) &&
            (wanted !== 'bindable' || skill.bindable),
        )
        // A list that has changed would leave some out, or show some twice.
        const question = [scope.sessionId, query, category, enabled, wanted, skills, [...bound]]
        // The offset counts within the filtered list. With 45 matches and no limit, pages start at
        // 0, 20 and 40; the last would end at 60, past the list, so nextCursor is null.
        const start = Number(decodeCursor(cursor, question, CHANGED_LIST)?.offset ?? 0)
        const end = start + (limit ?? 20)
        return {
          items: skills.slice(start, end).map((skill) => ({
            id: skill.id,
            revision: skillRevision(getAgentSkillById(connection, skill.id, scope.language)!),
            name: skill.name,
            displayName: skill.displayName,
            description: skill.description,
            category: skill.category,
            source: skill.source,
            enabled: skill.enabled,
            bindable: skill.bindable,
            editable: isOwnSkill(skill),
            boundToProject: bound.has(skill.id),
            readableByName: isReadable(skill),
          })),
          nextCursor: end < skills.length ? encodeCursor(question, { offset: end }) : null,
        }
      })
    },
  })
