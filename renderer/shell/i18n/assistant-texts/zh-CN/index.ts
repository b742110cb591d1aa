/*
 * Joins the Chinese assistant texts of the imported modules into one flat table, which is the
 * default export.
 */
import { assistantSettings } from './assistant-settings.ts'
import { conversationLength } from './conversation-length.ts'
import { dock } from './dock.ts'
import { world } from './world.ts'
import { sessions } from './sessions.ts'
import { models } from './models.ts'
import { cards } from './cards.ts'
import { story } from './story.ts'
import { drafts } from './drafts.ts'
import { plans } from './plans.ts'
import { tools } from './tools.ts'
import { pane } from './pane.ts'
import { transcript } from './transcript.ts'
import { composer } from './composer.ts'
import { runErrors } from './run-errors.ts'

/**
 * Spreading is shallow and later entries win, so a key present in two modules would silently take
 * the text of the lower one; keys must therefore be unique across them.
 */
export default {
  ...runErrors,
  ...composer,
  ...transcript,
  ...pane,
  ...tools,
  ...plans,
  ...drafts,
  ...dock,
  ...world,
  ...cards,
  ...story,
  ...models,
  ...sessions,
  ...assistantSettings,
  ...conversationLength,
}
