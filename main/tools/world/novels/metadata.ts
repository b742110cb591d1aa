/*
 * Reads a novel's metadata and progress for the assistant, and changes its title, genre, overview,
 * word goal and skills. A change goes in two steps: resolve works out an intent from the input and
 * the present state without writing, and write carries that intent out. The intent holds ids and
 * final values, so write does not look up names again. Both steps throw a DocumentError when
 * something asked for can't be had.
 */
import { z } from 'zod'
import type { ChangedField } from '../../../../shared/assistant/index.ts'
import { DocumentError, resolveAgentProjectId } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import { getProject, updateProjectMetadata } from '../../../novel/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import { defineTool } from '../../catalogue/tool.ts'
import { noteWrittenOverview } from '../../documents/kinds/novel-texts.ts'
import { listVisibleSkills } from '../../skills/visible-skills.ts'
import { resolveObjects } from '../objects.ts'
import { addIssues, isGiven } from '../rules.ts'
import { defineWorldTool, type WorldIntent } from '../write.ts'
import { genreField, genreFrom } from './genre.ts'
import {
  assertCanTakeOn,
  changedSkills,
  letGoOfSkill,
  listNovelSkills,
  takeOnSkill,
  tellToLoad,
} from './skills.ts'

export const readProjectMetadata = (scope: ToolScope) =>
  defineTool({
    description:
      'Read this novel’s metadata and progress: words, created chapters including unwritten plans, owned assets, and the skills that it has taken on. Those marked isMissing can’t be used on this computer.',
    input: z.strictObject({}),
    observes: 'project',
    async run() {
      return scope.database.read((connection) => {
        const projectId = resolveAgentProjectId(connection, scope)
        const { language, title, genre, description, estimatedWordCount, stats } = requireNovel(
          connection,
          projectId,
        )
        // Assets that were deleted keep their row with a deleted_at, so they have to be left out
        // of the count.
        const assetCount = connection
          .prepare('SELECT count(*) FROM assets WHERE project_id = ? AND deleted_at IS NULL')
          .pluck()
          .get(projectId)
        const { totalWordCount, chapterCount } = stats
        const progress = { totalWordCount, chapterCount, assetCount }
        // A binding outlives the skill it points to. One whose skillId is null is listed with
        // isMissing; for the others the spread of false adds no key at all.
        const enabledSkills = listNovelSkills(connection, projectId).map(({ bindingId, skillId, name }) => ({
          bindingId,
          skillId,
          skillName: name,
          ...(skillId === null && { isMissing: true }),
        }))
        return { projectId, language, title, genre, description, estimatedWordCount, progress, enabledSkills }
      })
    },
  })

/**
 * Every field may be missing or null, so the rule that at least one is given has to look at all of
 * them together. The title is trimmed before that rule runs, so one of spaces only is refused as
 * empty.
 */
const inputIn = (language: ToolScope['language']) =>
  z
    .strictObject({
      title: z.string().trim().max(200).nullish(),
      genre: genreField(language).nullish(),
      description: z.string().max(50_000).nullish(),
      estimatedWordCount: z.int().min(0).max(100_000_000).nullish(),
      enableSkill: z.string().max(63).nullish().describe('A bindable skill, by its name in list_skills.'),
      disableSkill: z.string().max(200).nullish().describe('A skill of this novel, by its name.'),
    })
    .superRefine(({ title, genre, description, estimatedWordCount, enableSkill, disableSkill }, context) =>
      addIssues(context, [
        [
          ![title, genre, description, estimatedWordCount, enableSkill, disableSkill].some(isGiven),
          'title',
          'Update requires at least one metadata field.',
        ],
        [title === '', 'title', 'A title cannot be empty.'],
      ]),
    )

/**
 * What resolve hands to write. changes holds only the fields that are to be written; a key that is
 * absent leaves its value as it is.
 */
interface MetadataIntent extends WorldIntent {
  projectId: string
  changes: { title?: string; genre?: string; description?: string; estimatedWordCount?: number }
  takesOn?: string
  /** The binding that ends. */
  letsGo?: string
}

export const manageProjectMetadata = (scope: ToolScope) =>
  defineWorldTool<z.infer<ReturnType<typeof inputIn>>, MetadataIntent>(scope, {
    description:
      "Change the novel's title, genre, description or estimatedWordCount. description is the whole novel overview; to change a part of it, use edit_document. enableSkill lets the novel follow a skill, such as a style; disableSkill ends that.",
    input: inputIn(scope.language),
    resolve(connection, { title, genre, description, estimatedWordCount, enableSkill, disableSkill }) {
      const projectId = resolveAgentProjectId(connection, scope)
      // Pins the revision of the novel that the model was shown and throws if it has changed
      // since, before anything is built on it.
      const basis = resolveObjects(connection, scope, projectId, 'project', [projectId])
      const novel = requireNovel(connection, projectId)
      // An empty genre passes the schema but is falsy, so it changes nothing. An empty title can't
      // get here. For the other two, isGiven decides, as it does in the schema.
      const changes = {
        ...(title && { title }),
        ...(genre && { genre: genreFrom(genre) }),
        ...(isGiven(description) && { description: description! }),
        ...(isGiven(estimatedWordCount) && { estimatedWordCount: estimatedWordCount! }),
      }
      // One entry per given field, as text for display: a goal going from 80000 to 100000 becomes
      // field "words", before "80000", after "100000".
      const fields = (Object.keys(changes) as (keyof typeof changes)[]).map((name): ChangedField => ({
        field: FIELDS[name],
        before: String(novel[name]),
        after: String(changes[name]),
      }))
      const add = enableSkill
        ? listVisibleSkills(connection, scope, scope.language).find(
            ({ name, bindable }) => bindable && name === enableSkill,
          )
        : undefined
      // Looked up among the novel's own bindings, not the visible skills, so one that is missing
      // on this computer can still be let go.
      const remove = disableSkill
        ? listNovelSkills(connection, projectId).find(({ name }) => name === disableSkill)
        : undefined
      // A name that was given but not found stops the whole call, even if its other fields could
      // be written.
      if ((enableSkill && !add) || (disableSkill && !remove))
        throw new DocumentError('SKILL_UNAVAILABLE', 'There is no such skill. List skills again.')
      // Of two styles, the one that goes makes room for the one that comes.
      const replaceBindingIds = remove ? [remove.bindingId] : []
      if (add) assertCanTakeOn(connection, { projectId, skillId: add.id, replaceBindingIds })
      // Has to run while the old bindings still stand, since it reads them for its "before".
      if (add || remove) fields.push(changedSkills(connection, projectId, { add, remove }, scope.language))
      const things = [{ kind: 'novel', name: novel.title, fields } as const]
      const skills = { takesOn: add?.id, letsGo: remove?.bindingId }
      return { projectId, basis, changes, ...skills, change: { action: 'update', things } }
    },
    write(connection, { projectId, changes, takesOn, letsGo }, call) {
      // Letting go comes first. The check in resolve was told which binding would be replaced, but
      // takeOnSkill is not, so the old one must be gone by then.
      if (letsGo) letGoOfSkill(connection, projectId, letsGo)
      if (takesOn) takeOnSkill(connection, projectId, takesOn)
      // Runs for a change of skills alone too, with just the id. The title it returns is the one
      // after the update, so the result carries the new name.
      const { title } = updateProjectMetadata(connection, { id: projectId, ...changes })
      // Only a call that brought a description counts as having written the overview.
      if (changes.description !== undefined) noteWrittenOverview(connection, call, projectId)
      return [{ kind: 'project', id: projectId, name: title }]
    },
    tell: (connection, { takesOn }) => tellToLoad(connection, takesOn),
  })

/**
 * The satisfies clause makes a new key in changes a type error until it has a label here.
 */
const FIELDS = {
  title: 'name',
  genre: 'genre',
  description: 'description',
  estimatedWordCount: 'words',
} as const satisfies Record<keyof MetadataIntent['changes'], ChangedField['field']>

function requireNovel(connection: Connection, projectId: string) {
  const novel = getProject(connection, projectId)
  if (!novel) throw new DocumentError('PROJECT_UNAVAILABLE', 'The novel is unavailable.')
  return novel
}
