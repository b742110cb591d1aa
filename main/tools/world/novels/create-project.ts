/*
 * Offers the model a tool that makes a novel and binds the conversation to it. Resolving turns the
 * call away while other work has to be finished first, fills in what was left open and records
 * whether the conversation already has a novel. That mark decides whether the author must be asked
 * and which check the write makes. The write creates the novel before anything else, because the
 * command, reports, overview and style are all attached to its new id.
 */
import { z } from 'zod'
import { PROJECT_LANGUAGES, type ProjectLanguage } from '../../../../shared/novel/index.ts'
import { nearestLanguage } from '../../../../shared/text/index.ts'
import { DocumentError } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import {
  beginAgentCommand,
  CREATE_NOVEL,
  findMadeProjectId,
  getActiveAgentCommand,
  linkNamedReports,
  loadToolGroups,
  setActiveCommandProject,
} from '../../../assistant/record/index.ts'
import { createProject, getProject } from '../../../novel/index.ts'
import { findAwaitingPlan } from '../../../templates/index.ts'
import { noteWrittenOverview } from '../../documents/kinds/novel-texts.ts'
import { defineWorldTool, type WorldIntent } from '../write.ts'
import { genreField, genreFrom } from './genre.ts'
import { assertStyleFits, requireStyle, takeOnSkill, tellToLoad } from './skills.ts'

/**
 * Built per language because the genre field depends on it. The title is trimmed before its length
 * is checked, so one of blanks alone is refused.
 */
const inputIn = (interfaceLanguage: ToolScope['language']) =>
  z.strictObject({
    title: z.string().trim().min(1).max(200),
    genre: genreField(interfaceLanguage).min(1),
    description: z.string().max(50_000).nullish(),
    style: z
      .string()
      .max(63)
      .nullish()
      .describe('A way of writing, by its name in list_skills (category style).'),
    language: z.enum(PROJECT_LANGUAGES).nullish().describe('Language of the prose, such as en-US or zh-CN.'),
  })

/** Commands that end with what they publish. Any other gives way to a new novel. */
const PUBLISHING = new Set(['deconstruct', 'extract-template'])

interface NovelIntent extends WorldIntent {
  title: string
  genre: string
  description: string
  language: ProjectLanguage
  /**
   * Settled when the call is resolved and not updated later, which is why the write compares it
   * with the conversation as it is then.
   */
  isSecond: boolean
  style?: { id: string; name: string }
}

/** From then on the conversation works on the novel that it has made. */
export const createProjectTool = (scope: ToolScope) =>
  defineWorldTool<z.infer<ReturnType<typeof inputIn>>, NovelIntent>(scope, {
    description:
      'Create one novel from title, genre and short description. Returns projectId; build the world in later calls.',
    input: inputIn(scope.language),
    resolve(connection, { title, genre, description, language, style: styleName }) {
      // A command outside the publishing set does not block the call; the write begins a new one
      // in its place.
      const command = getActiveAgentCommand(connection, scope.sessionId)
      if (command && PUBLISHING.has(command.name))
        throw new DocumentError(
          'SCOPE_DENIED',
          'First finish what the author’s last command is for. If nothing can come of that any more, ask the author to type /create-novel.',
        )
      if (findAwaitingPlan(connection, scope.sessionId))
        throw new DocumentError(
          'TEMPLATE_ACTION_REQUIRED',
          'A novel plan awaits the author, who confirms or cancels it on its card. Change it with prepare_template_plan.',
        )
      const firstId = findMadeProjectId(connection, scope.sessionId)
      const first = firstId === null ? null : getProject(connection, firstId)
      // A missing description becomes an empty text. A missing language is taken from the
      // interface language, matched to the nearest supported one.
      const novel = {
        title,
        genre: genreFrom(genre),
        description: description?.trim() ?? '',
        language: language ?? nearestLanguage(scope.interfaceLanguage),
      }
      const style = styleName ? requireStyle(connection, styleName, scope.language) : undefined
      // Genre and language are shown even when they were derived, so the author sees what was made
      // of the call. An empty description or an absent style gets no row.
      const fields = [
        { field: 'genre', after: novel.genre } as const,
        { field: 'language', after: novel.language } as const,
        ...(novel.description ? [{ field: 'description', after: novel.description } as const] : []),
        ...(style ? [{ field: 'skills', after: style.name } as const] : []),
      ]
      // There is no novel yet to belong to and no existing object to rest on, hence the null
      // project and the empty basis.
      return {
        ...novel,
        projectId: null,
        basis: [],
        isSecond: first !== null,
        style,
        change: {
          action: 'create',
          things: [{ kind: 'novel', name: title, fields }],
          ...(first && { notes: [{ note: 'secondNovel', first: first.title }] }),
        },
      }
    },
    // All further work would go to the other novel.
    asks: ({ isSecond }) => (isSecond ? 'always' : undefined),
    // Steps that can refuse come before the novel is created: first the check for a novel made
    // meanwhile, then whether the style fits.
    write(connection, { title, genre, description, language, isSecond, style }, call) {
      // By another call of the same answer.
      if (!isSecond && findMadeProjectId(connection, scope.sessionId) !== null)
        throw new DocumentError(
          'PROJECT_EXISTS',
          'This conversation has made a novel meanwhile. If the author wants another one, propose it in your next step.',
        )
      if (style) assertStyleFits(connection, style.id)
      // Nobody has said how long it is to become.
      const { id } = createProject(connection, { title, genre, description, language, estimatedWordCount: 0 })
      // The new command has to begin before the project is set, because the project is recorded on
      // whichever command is active.
      beginAgentCommand(connection, scope.sessionId, CREATE_NOVEL)
      setActiveCommandProject(connection, scope.sessionId, id)
      linkNamedReports(connection, scope.sessionId, id)
      noteWrittenOverview(connection, call, id)
      if (style) takeOnSkill(connection, id, style.id)
      // Opens the tool groups for the work that follows, as the world is built in later calls.
      loadToolGroups(connection, scope.sessionId, ['novel', 'planning'])
      return [{ kind: 'project', id, name: title }]
    },
    // The style id may be undefined here, as a novel can be made without one.
    tell: (connection, { style }) => tellToLoad(connection, style?.id),
  })
