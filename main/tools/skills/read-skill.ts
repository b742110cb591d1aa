/*
 * Gives the model the full text of up to four skills or references in one call. The texts are
 * first loaded side by side; then a single observation compares each with what this conversation
 * has already been shown, and fits the answers, in the order asked, into the bytes that a result
 * may take. A known, unchanged text shrinks to a short acknowledgement, and one that does not fit
 * is refused as a whole. The model gets these answers as `modelView`, while `items` holds ids,
 * names and descriptions without any body.
 */
import { z } from 'zod'
import { toolRow } from '../../../shared/assistant/index.ts'
import {
  DocumentError,
  enqueueToolObservation,
  noteShownText,
  readShownText,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { getAgentSkillById } from '../../skills/index.ts'
import { defineTool } from '../catalogue/tool.ts'
import { skillReferences, skillPath, referencePath, skillTexts } from './skill-documents.ts'
import { isOwnSkill, skillFinder } from './visible-skills.ts'

/**
 * At most one slash, with something on both sides: "letters/words" passes, while "/letters",
 * "letters/" and "a/b/c" are refused before anything is loaded.
 */
const NAME = /^\s*[^/\s][^/]*(\/[^/]+)?\s*$/

/** What of the room for a result is left for its frame. */
const FRAME_BYTES = 4096

/** Loads what a skill says. The model gets only whole texts: half a rule is worse than none. */
export const readSkill = (scope: ToolScope) =>
  defineTool({
    description:
      'Load 1–4 listed skills or skill/reference documents together. Already loaded unchanged documents return a short acknowledgement.',
    input: z.strictObject({ names: z.array(z.string().trim().max(200).regex(NAME)).min(1).max(4) }),
    async run({ names }, { call }) {
      const texts = await Promise.all(names.map((name) => loadText(scope, name)))
      let room = (toolRow('read_skill')?.resultBytes ?? 0) - FRAME_BYTES
      const items = await enqueueToolObservation(scope, (connection) =>
        texts.map(({ path, revision, length, item }) => {
          // Both must hold: the same revision, and shown up to the end. A text of 900 characters
          // that was shown up to 600 is given again in full.
          const shown = readShownText(connection, scope.sessionId, path)
          const isKnown = shown?.revision === revision && shown.until >= length
          // What stands beside a known text may be new.
          const { name, references, note } = item
          const answer = isKnown ? { name, alreadyLoaded: true, references, note } : item
          const bytes = Buffer.byteLength(JSON.stringify(answer))
          // The room stays as it was, so a shorter text further down the list may still fit.
          if (bytes > room) return { name, notLoaded: 'Too long beside the others. Read it alone.' }
          room -= bytes
          // Noted only when the whole text goes out. Were a refused one noted, the next call would
          // answer `alreadyLoaded` for a text that the model never got.
          if (!isKnown) noteShownText(connection, call, { path, revision, start: 0, end: length })
          return answer
        }),
      )
      // Both arrays have the order of `names`, so the place of an answer is the place of its text.
      const loaded = texts.filter((_, place) => !('notLoaded' in items[place]!))
      return { items: loaded.map(({ called }) => called), modelView: { items } }
    },
  })

async function loadText(scope: ToolScope, asked: string) {
  // "letters/words.md" gives "letters" and "words.md", and the ending is cut off below. Without a
  // slash there is no `referenceName`, and the skill itself is meant.
  const [skillName = '', referenceName] = asked.split('/').map((part) => part.trim())
  const skill = scope.database.read((connection) => findSkill(connection, scope, skillName))
  const wanted = referenceName?.replace(/\.md$/, '')
  const reference = skill.references.find(({ name }) => name === wanted)
  const path = reference ? referencePath(skill.id, reference.name) : skillPath(skill.id)
  // Revision and length are those of the document with its header, not of `body`.
  // `hasSeenReference` compares with the same values, so a reference loaded here counts as seen
  // there.
  const { text, revision } = await (reference ? skillReferences : skillTexts).read(scope, path)
  const { description, bodyMarkdown: body } = reference ?? skill
  // An unknown reference is no error: the skill itself is loaded instead, and a note tells the
  // model which name was not found.
  const missingReference = reference ? undefined : wanted
  const title = skill.displayName ?? skill.name
  return {
    path,
    revision,
    length: text.length,
    /** For the author, who reads the rest where the skill stands. */
    called: {
      id: skill.id,
      name: reference ? `${title}/${reference.name}` : title,
      description,
      missingReference,
    },
    item: {
      name: reference ? `${skill.name}/${reference.name}` : skill.name,
      description,
      body,
      editable: isOwnSkill(skill),
      ...(!reference &&
        skill.references.length > 0 && {
          references: skill.references.map((one) => ({
            name: `${skill.name}/${one.name}`,
            description: one.description,
          })),
        }),
      ...(missingReference !== undefined && {
        note: `There is no reference "${missingReference}". This is the skill itself.`,
      }),
    },
  }
}

function findSkill(connection: Connection, scope: ToolScope, name: string) {
  const { id, isCommand } = skillFinder(connection, scope)(name)
  const skill = id && getAgentSkillById(connection, id, scope.language)
  if (!skill) throw new DocumentError('SKILL_UNAVAILABLE', `Skill "${name}" is not available to this agent.`)
  // A skill that may not start by itself still loads when the finder reports it as a command;
  // otherwise the refusal says whether the author could start it.
  if (isCommand || skill.canAutoTrigger) return skill
  throw new DocumentError(
    'SKILL_UNAVAILABLE',
    skill.canCommand
      ? `The author has not started "/${name}" in this conversation. Only they can.`
      : `Skill "${name}" can't be loaded.`,
  )
}
