/*
 * Merges the Korean text tables into one flat default export. Each table is a plain object keyed
 * by full dotted names, so spreading them needs no prefixing or nesting. The order of the imports
 * has no effect on the result; the order of the spreads does.
 */
import { assistantSettings } from './assistant-settings.ts'
import { books } from './books.ts'
import { cards } from './cards.ts'
import { composer } from './composer.ts'
import { conversationLength } from './conversation-length.ts'
import { deconstruction } from './deconstruction.ts'
import { dock } from './dock.ts'
import { drafts } from './drafts.ts'
import { earlier } from './earlier.ts'
import { helpers } from './helpers.ts'
import { hostedBatches } from './hosted-batches.ts'
import { models } from './models.ts'
import { official } from './official.ts'
import { pane } from './pane.ts'
import { pets } from './pets.ts'
import { plans } from './plans.ts'
import { rankings } from './rankings.ts'
import { reports } from './reports.ts'
import { runErrors } from './run-errors.ts'
import { sessions } from './sessions.ts'
import { skills } from './skills.ts'
import { story } from './story.ts'
import { templatePages } from './template-pages.ts'
import { templates } from './templates.ts'
import { tools } from './tools.ts'
import { tours } from './tours.ts'
import { transcript } from './transcript.ts'
import { versions } from './versions.ts'
import { web } from './web.ts'
import { world } from './world.ts'

/**
 * If two tables held the same key, the later spread would win without a compile error, so keys
 * must stay unique across tables. Prefixes don't guard against this: web, for example, defines
 * ai.assistant.tool.empty, and is spread after tools. A new table has to be both imported and
 * spread here before its texts appear in the export.
 */
export default {
  ...runErrors,
  ...composer,
  ...books,
  ...transcript,
  ...pane,
  ...tools,
  ...plans,
  ...drafts,
  ...dock,
  ...versions,
  ...web,
  ...world,
  ...cards,
  ...story,
  ...models,
  ...helpers,
  ...earlier,
  ...hostedBatches,
  ...sessions,
  ...assistantSettings,
  ...conversationLength,
  ...skills,
  ...templates,
  ...templatePages,
  ...deconstruction,
  ...reports,
  ...official,
  ...rankings,
  ...tours,
  ...pets,
}
