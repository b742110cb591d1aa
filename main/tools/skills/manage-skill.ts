/*
 * Makes a skill, replaces the references of one, or deletes it, in two steps with the author's
 * decision between them. The first step, resolve, stores nothing: it checks the request and turns
 * it into an intent that holds both the data to store and the change to show. The second, write,
 * carries that intent out, after checking again some of what may have changed during the wait.
 * Refusals in both steps are thrown as DocumentError, with a code and a message that the model can
 * act on.
 */
import { z } from 'zod'
import type { ChangedThing, WorldChange } from '../../../shared/assistant/index.ts'
import {
  isReservedSkillName,
  isSkillSlug,
  SKILL_AGENTS,
  SKILL_NAME_MAX_CHARS,
  type SkillDraft,
} from '../../../shared/skills/index.ts'
import { DocumentError, resolveAgentProjectId } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { getProject } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import {
  activateSkillForProject,
  candidateLineChars,
  createAgentSkill,
  deleteAgentSkill,
  evaluateSkillCapacity,
  evaluateSkillL1Budget,
  getAgentSkillById,
  listAgentSkills,
  listBoundSkillRowIds,
  listNovelsWithSkill,
  updateAgentSkill,
} from '../../skills/index.ts'
import { resolveObjects } from '../world/objects.ts'
import { addIssues } from '../world/rules.ts'
import { defineWorldTool, type WorldIntent } from '../world/write.ts'
import {
  assertReferences,
  assertRoom,
  parseReferenceText,
  parseSkillText,
  serializeSkillText,
} from './package-text.ts'
import { hasSeenReference, noteWrittenReferences } from './skill-documents.ts'
import { isOwnSkill, skillAgentOf } from './visible-skills.ts'

/**
 * What is called content here becomes bodyMarkdown in textOfReference, which also refuses a
 * content of blanks that passes this schema.
 */
const reference = z.strictObject({
  name: z.string().trim().min(1).max(SKILL_NAME_MAX_CHARS),
  description: z.string().min(1).max(800),
  content: z.string().min(1).max(50_000),
})

/**
 * One flat object serves three actions, so the fields are optional here and the refinement asks
 * for those that the action needs. For set_references an empty array counts as given, since only
 * null or undefined fails that test; an empty body for create does fail.
 */
const input = z
  .strictObject({
    action: z.enum(['create', 'set_references', 'delete']),
    ref: z.string().min(1).max(128).nullish(),
    name: z
      .string()
      .max(SKILL_NAME_MAX_CHARS)
      .nullish()
      .describe('Lowercase letters, digits and hyphens. New and unique.'),
    displayName: z.string().max(80).nullish(),
    description: z.string().max(2000).nullish().describe('One line: when to use it.'),
    targetAgents: z
      .array(z.enum(SKILL_AGENTS))
      .nullish()
      .describe('"writing" serves conversations in novels, "general" all others.'),
    body: z.string().max(50_000).nullish().describe('The instructions, as Markdown.'),
    projectStyle: z
      .boolean()
      .nullish()
      .describe('A way of writing for this novel alone, which takes it on at once.'),
    references: z.array(reference).max(20).nullish().describe('The complete set. [] takes all away.'),
  })
  .superRefine(({ action, ref, name, description, body, references }, context) =>
    addIssues(context, [
      [action === 'create' && !name, 'name', 'A new skill needs a name.'],
      [action === 'create' && !description, 'description', 'Say in one line when the skill applies.'],
      [action === 'create' && !body, 'body', 'Write the instructions.'],
      [action !== 'create' && !ref, 'ref', 'Supply the skill ref returned by list_skills.'],
      [
        action === 'set_references' && !references,
        'references',
        'Supply the complete references array, including [] to clear it.',
      ],
    ]),
  )
type Input = z.infer<typeof input>

/**
 * Resolve fills this and write reads it. A create carries draft and perhaps styleOf, with no id
 * yet; the other actions carry id and novels, and set_references needs references as well. That is
 * why write asserts the optional fields with ! inside the branch of each action.
 */
interface SkillIntent extends WorldIntent {
  action: Input['action']
  id?: string
  draft?: SkillDraft
  references?: SkillDraft['references']
  /** Of a deletion: the novels that lose the skill. */
  novels?: string[]
  /** The novel that takes the new style on. */
  styleOf?: string
}

/** Makes skills, changes which references they have, and deletes them. Their texts are documents. */
export const manageSkill = (scope: ToolScope) =>
  defineWorldTool<Input, SkillIntent>(scope, {
    description:
      "Create a skill, replace its complete reference set, or delete it. Only the author's own skills change. Edit description and body with edit_document (kind skill). The author always decides.",
    input,
    outdated: 'The skill changed. Review its current content and retry.',
    resolve(connection, given) {
      const { action, ref } = given
      // A reference that cannot be parsed stops the call here, before any branch. Undefined stays
      // distinct from an empty array: the first means that none were sent, the second that the set
      // is to be empty.
      const references = given.references?.map(textOfReference)
      if (action === 'create') return newSkill(connection, scope, given, references ?? [])
      const isDeletion = action === 'delete'
      // New references leave the skill's own text as it is, whoever changes that meanwhile.
      const basis = resolveObjects(connection, scope, null, 'skill', [ref!], { isPart: !isDeletion })
      const { id } = basis[0]!
      const skill = getAgentSkillById(connection, id, scope.language)!
      if (!isOwnSkill(skill))
        throw new DocumentError('READ_ONLY', 'Only skills that the author has written can be changed.')
      // Links are checked against the new set, so taking away a reference that the skill's body
      // still links to is refused.
      if (references) assertReferences(skill.bodyMarkdown, references)
      // Collects the references that the new set would change although their present text has not
      // been seen. Both sides are compared in serialized form, so different line endings are no
      // change. With tone and names stored, a set that repeats tone and rewrites names can only
      // ask for names to be read; a reference left out of the set is not asked for.
      const unread = skill.references.filter((known) => {
        const given = references?.find(({ name }) => name === known.name)
        const isChanged = given && serializeSkillText(given) !== serializeSkillText(known)
        return isChanged && !hasSeenReference(connection, scope, id, known)
      })
      if (!isDeletion && unread.length > 0)
        throw new DocumentError(
          'READ_REQUIRED',
          `You would write over references that you have not read as they are now: ${unread.map(({ name }) => name).join(', ')}. Read them to their end, then send the complete set again.`,
        )
      const novels = isDeletion ? listNovelsWithSkill(connection, id) : []
      const kept = new Set(references?.map(({ name }) => name))
      // The skill itself must come first, because write takes the name it reports from things[0].
      // The references sent follow, then those that the new set drops, which have a before and no
      // after.
      const things: ChangedThing[] = [
        { kind: 'skill', name: skill.displayName ?? skill.name, fields: [] },
        ...(references ?? []).map((one) => {
          // References are matched by name, so a renamed one shows as one added and one taken
          // away.
          const before = skill.references.find(({ name }) => name === one.name)
          return thingOf(one, before)
        }),
        ...skill.references
          .filter(({ name }) => !isDeletion && !kept.has(name))
          .map(({ name, bodyMarkdown }) => ({
            kind: 'skill-reference' as const,
            name,
            fields: [{ field: 'body' as const, before: bodyMarkdown }],
          })),
      ]
      // A deletion gets one note for each novel that loses the skill, then the note that there is
      // no way back: two novels make three notes.
      const change: WorldChange = {
        action: isDeletion ? 'delete' : 'update',
        things,
        ...(isDeletion && {
          notes: [
            ...novels.map((novel) => ({ note: 'goesAlong', novel, records: {} }) as const),
            { note: 'noWayBack' },
          ],
        }),
      }
      return { action, projectId: null, basis, id, novels, references, change }
    },
    write(connection, intent, call) {
      const { action, id, novels, draft, references, styleOf, change } = intent
      const { name } = change.things[0]!
      if (action === 'delete') {
        // The author agreed to the loss for the novels listed in resolve. The lists are compared
        // as joined text, so a different order counts as a difference too. If a and b were agreed
        // on and c follows the skill by now, nothing is deleted.
        if (listNovelsWithSkill(connection, id!).join('\n') !== novels?.join('\n'))
          throw new DocumentError(
            'CONFLICT',
            'The novels that follow this skill are others by now, and nothing was deleted. Ask the author again.',
          )
        deleteAgentSkill(connection, id!)
        return [{ kind: 'skill', id: id!, name, deleted: true }]
      }
      if (action === 'set_references') {
        // The body is read afresh because it may have been edited during the wait, and a link
        // added since then could lead to a reference that the agreed set lacks.
        assertReferences(getAgentSkillById(connection, id!, scope.language)!.bodyMarkdown, references!)
        updateAgentSkill(connection, { id: id!, references, locale: scope.language })
        noteWrittenReferences(connection, call, id!, references!)
        return [{ kind: 'skill', id: id!, name }]
      }
      // The style is bound to its novel below, so the novel must still exist once the author has
      // decided.
      if (styleOf && !getProject(connection, styleOf))
        throw new DocumentError('PROJECT_UNAVAILABLE', 'The novel was deleted.')
      // The author may have written one of that name before deciding.
      assertNameIsFree(connection, draft!.name)
      // Binding needs the id of the stored skill, so the skill is made first. Without styleOf,
      // bound stays undefined and the check of the binding is skipped.
      const made = createAgentSkill(connection, draft!)
      noteWrittenReferences(connection, call, made.id, made.references)
      const bound = styleOf && activateSkillForProject(connection, { projectId: styleOf, skillId: made.id })
      if (bound && !bound.ok)
        throw new DocumentError(
          'SKILL_BINDING',
          `Could not bind the style skill (${bound.reason}); no changes saved.`,
        )
      return [{ kind: 'skill', id: made.id, name }]
    },
  })

/**
 * Writes the reference out as a text and parses it back, so that the rules of parseReferenceText
 * hold for it. It also comes out in one form: line breaks become \n, and blanks around description
 * and body are gone.
 */
function textOfReference({ name, description, content }: z.infer<typeof reference>) {
  try {
    return { name, ...parseReferenceText(serializeSkillText({ description, bodyMarkdown: content })) }
  } catch (error) {
    if (!(error instanceof DocumentError)) throw error
    // One of many: the model must know which.
    const { code, issues } = error
    // Code and issues are kept; only the message changes, to name the file.
    throw new DocumentError(code, `Correct reference references/${name}.md.`, { issues })
  }
}

/**
 * Without before, the fields carry after alone, as for a new reference. With it, both texts are
 * given even where they are equal.
 */
const thingOf = (
  { name, description, bodyMarkdown }: { name: string; description: string; bodyMarkdown: string },
  before?: { description: string; bodyMarkdown: string },
): ChangedThing => ({
  kind: 'skill-reference',
  name,
  fields: [
    { field: 'description', after: description, ...(before && { before: before.description }) },
    { field: 'body', after: bodyMarkdown, ...(before && { before: before.bodyMarkdown }) },
  ],
})

/**
 * Compares exact names with those that listAgentSkills answers. A new skill meets this check
 * twice, in newSkill and again in write.
 */
function assertNameIsFree(connection: Connection, name: string): void {
  if (listAgentSkills(connection).some((skill) => skill.name === name))
    throw new DocumentError(
      'NAME_CONFLICT',
      'Choose a new skill name; this slug is already used by a user, built-in or marketplace skill.',
    )
}

/**
 * Stores nothing: the first check that fails throws, and what passes becomes the draft that write
 * hands to createAgentSkill. The ! marks on given rest on the input refinement, which has refused
 * a create without name, description or body.
 */
function newSkill(
  connection: Connection,
  scope: ToolScope,
  given: Input,
  references: NonNullable<SkillDraft['references']>,
): SkillIntent {
  const name = given.name!.trim()
  // The round trip through the document form applies the limits of parseSkillText, so a
  // description of two lines or a body of blanks is refused before the author is asked.
  const text = parseSkillText(
    serializeSkillText({ description: given.description!.trim(), bodyMarkdown: given.body! }),
  )
  if (!isSkillSlug(name) || isReservedSkillName(name))
    throw new DocumentError(
      'VALIDATION_FAILED',
      isReservedSkillName(name)
        ? 'This skill name is reserved for an application command.'
        : `A skill name has 2 to ${SKILL_NAME_MAX_CHARS} lowercase letters, digits and hyphens.`,
    )
  assertNameIsFree(connection, name)
  const { fits, count, cap } = evaluateSkillCapacity(connection)
  if (!fits)
    throw new DocumentError(
      'SKILL_CAPACITY',
      `Skill catalog is full (${count}/${cap}). Ask the author which user skill to remove before retrying.`,
    )
  const styleOf = given.projectStyle ? resolveAgentProjectId(connection, scope) : undefined
  assertReferences(text.bodyMarkdown, references)
  // A style serves writing alone, whatever agents were given. Otherwise the given agents count,
  // and a missing or empty list falls back to the agent of this conversation, so [] leads to one
  // agent and not to none.
  const targetAgents = given.projectStyle
    ? (['writing'] as const)
    : given.targetAgents?.length
      ? given.targetAgents
      : [skillAgentOf(scope)]
  // Room is evaluated for each agent, and the first without it stops the creation: a skill for
  // writing and general must fit both. For a style, the skills already bound to its novel are
  // passed along as resident too.
  for (const agent of targetAgents) {
    assertRoom(
      evaluateSkillL1Budget(connection, {
        agent,
        candidateChars: candidateLineChars(name, text.description),
        additionalResidentSkillIds: styleOf ? listBoundSkillRowIds(connection, styleOf) : [],
      }),
    )
  }
  const displayName = given.displayName?.trim()
  // A style starts disabled and without a command, because the binding in write is what gives it
  // to its novel. Its category is the one that list_skills finds under "style".
  const draft: SkillDraft = {
    name,
    ...(displayName && { displayName }),
    ...text,
    targetAgents: [...targetAgents],
    references,
    canCommand: !given.projectStyle,
    ...(given.projectStyle && { enabled: false, category: 'style', containsUserProse: true }),
  }
  const things: ChangedThing[] = [
    {
      kind: 'skill',
      name: displayName ?? name,
      fields: [
        { field: 'description', after: text.description },
        // A style serves its novel, which a note says, and no slash starts it.
        ...(given.projectStyle
          ? []
          : ([
              { field: 'agents', after: targetAgents.join(',') },
              { field: 'command', after: `/${name}` },
            ] as const)),
        { field: 'body', after: text.bodyMarkdown },
      ],
    },
    ...references.map((one) => thingOf(one)),
  ]
  // The basis is empty because a new skill rests on no stored one, and styleOf is undefined unless
  // a style was asked for.
  return {
    action: 'create',
    projectId: null,
    basis: [],
    draft,
    styleOf,
    change: {
      action: 'create',
      things,
      ...(given.projectStyle && { notes: [{ note: 'styleOfNovel' }] }),
    },
  }
}
