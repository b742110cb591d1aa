import type { Connection } from '../../runtime/index.ts'
import { submitAuthoredTurn } from './authored-turn.ts'

/** A message of the author's in the conversation "s", for tests; answers the run that it has begun. */
export const authorSays = (
  connection: Connection,
  content: string,
  given: Partial<Parameters<typeof submitAuthoredTurn>[1]> = {},
): string =>
  submitAuthoredTurn(connection, {
    sessionId: 's',
    role: 'author',
    userMessageId: crypto.randomUUID(),
    content,
    origin: 'author',
    providerId: 'p',
    modelId: 'm',
    apiMode: 'chat_completions',
    turnContext: {
      model: null,
      language: 'en-US',
      enabledSkillNames: [],
      references: [],
      creationToolMode: 'blank',
    },
    ...given,
  }).runId
