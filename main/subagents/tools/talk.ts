/*
 * Builds the tools by which an assistant and its helpers talk: waiting, writing to each other and
 * handing over a report. The role in the scope decides which form a caller gets. The author's side
 * names a helper by a handle, which `idOf` resolves and checks against the session; a helper is
 * found by its own run instead. Messages are stored in a write first, and only after that are runs
 * continued or stopped and waiting callers told.
 */
import { z } from 'zod'
import { DocumentError, resolveMention } from '../../assistant/calls/index.ts'
import { requestRunContinuation, stopSessionRun, type ToolScope } from '../../assistant/index.ts'
import { defineTool } from '../../tools/index.ts'
import { tellHelpersChanged } from '../changes.ts'
import { SUBAGENT_COMMUNICATION_POLICY, sendMail } from '../mailbox.ts'
import { subagentReportSchema } from '../outcome.ts'
import { sendBack, SUBAGENT_FOLLOWUP_KINDS } from '../send-out.ts'
import { findByRun, findSubagent, isAtWork, noteCancelledByParent } from '../store.ts'
import { waitForSubagents } from '../wait.ts'

const content = z.string().trim().min(1).max(SUBAGENT_COMMUNICATION_POLICY.messageChars)
/**
 * A longer wait is cut down, not refused: 3_600_000 asked for becomes 840_000.
 */
const MAX_WAIT_MS = 14 * 60_000
const USUAL_WAIT_MS = 10 * 60_000

const idOf = (scope: ToolScope, handle: string): string =>
  scope.database.read((connection) => {
    const id = resolveMention(connection, scope, handle, 'subagent')
    // Also catches an id that resolves but belongs to another conversation, or to no stored
    // helper; all of them get the same error.
    if (findSubagent(connection, id)?.parentSessionId !== scope.sessionId)
      throw new DocumentError('UNKNOWN_HANDLE', 'This conversation has sent out no such helper.')
    return id
  })

export const waitTool = (scope: ToolScope) =>
  defineTool({
    description:
      'Wait until one of your helpers has ended or asks something, and read what it reports. Each call costs a whole request, so name all of them in it, and wait ten minutes if need be. With afterCursor from the last answer you get only what is new. A timeout ends the waiting, not the helper.',
    input: z.strictObject({
      ids: z.array(z.string().min(1)).min(1).max(50).describe('subagentId of each.'),
      afterCursor: z.int().min(0).optional(),
      waitMs: z
        .int()
        .min(0)
        .max(2_147_483_647)
        .optional()
        .describe('10 minutes where none is given; 0 only looks.'),
    }),
    // Each handle is resolved before the waiting begins, so one unknown handle fails the whole
    // call at once.
    run: ({ ids, afterCursor = 0, waitMs = USUAL_WAIT_MS }, { signal, call }) =>
      waitForSubagents(
        scope,
        ids.map((id) => idOf(scope, id)),
        { waitMs: Math.min(waitMs, MAX_WAIT_MS), afterCursor, signal, runId: call.runId },
      ),
  })

/**
 * The helper's form takes no scope, since it finds its sender through the run id of the call.
 */
export const messageTool = (scope: ToolScope) =>
  scope.role === 'author' ? messageFromParent(scope) : messageFromHelper()

const messageFromParent = (scope: ToolScope) =>
  defineTool({
    description:
      'Write to one of your helpers. message: what it should know; while it waits for an answer, this is the answer. cancel: ends it. continue: sends one that has ended back to its task, to finish, correct or extend it; content says what is meant.',
    input: z
      .strictObject({
        subagentId: z.string().min(1),
        kind: z.enum(['message', 'cancel', 'continue']),
        content: content.optional(),
        continueKind: z.enum(SUBAGENT_FOLLOWUP_KINDS).optional(),
      })
      .superRefine((given, context) => {
        // Yields the name of the lacking field, or a falsy value. A message without content gives
        // 'content', a continue without continueKind gives 'continueKind', and a cancel needs
        // neither. The `words!` and `continueKind!` further down rest on this check.
        const missing =
          given.kind === 'message' && !given.content
            ? 'content'
            : given.kind === 'continue' && !given.continueKind && 'continueKind'
        if (missing) context.addIssue({ code: 'custom', path: [missing], message: 'This kind needs it.' })
      }),
    async run({ subagentId: handle, kind, content: words, continueKind }, context) {
      const { call } = context
      const subagentId = idOf(scope, handle)
      const { database } = scope
      if (kind === 'message') {
        // The run id is read in the same write as the mail is stored, so both belong to the same
        // state of the helper.
        const { mail, childRunId } = await context.write(
          (connection) => ({
            mail: sendMail(connection, {
              senderRunId: call.runId,
              subagentId,
              from: 'parent',
              kind: 'message',
              content: words!,
            }),
            childRunId: findSubagent(connection, subagentId)!.childRunId,
          }),
          () => ({ ok: true, accepted: true }),
        )
        // Sent as a message, the mail comes back as a reply if it answered a question. Only then
        // does the helper's run have to be set going again; `answered` tells the model which of
        // the two it was.
        if (mail.kind === 'reply') requestRunContinuation(database, childRunId)
        tellHelpersChanged()
        return {
          ok: true,
          accepted: true,
          subagentId,
          modelView: { accepted: true, answered: mail.kind === 'reply' },
        }
      }
      if (kind === 'cancel') {
        const { childSessionId, childRunId } = await context.write(
          (connection) => {
            const helper = findSubagent(connection, subagentId)!
            // Checked inside the write that notes the cancelling, so a helper that ended since the
            // handle was resolved is not marked as cancelled.
            if (!isAtWork(helper)) throw new DocumentError('HELPER_ENDED', 'This helper has ended already.')
            noteCancelledByParent(connection, helper)
            return helper
          },
          () => ({ ok: true, cancelled: true }),
        )
        // The note is stored before the run is stopped, and the answer waits until the stopping
        // has settled.
        await stopSessionRun(database, childSessionId, childRunId)
        return { ok: true, cancelled: true, subagentId, modelView: { cancelled: true } }
      }
      // Here content may be undefined, as the schema asks a continue only for its continueKind.
      const sent = await context.write(
        (connection) => sendBack(connection, call, { subagentId, kind: continueKind!, content: words }),
        (started) => ({ ok: true, ...started, status: 'running' }),
      )
      // Uses the run id that `sendBack` returned, not one read earlier.
      requestRunContinuation(database, sent.childRunId)
      tellHelpersChanged()
      return { ok: true, ...sent, status: 'running', modelView: { status: 'running' } }
    },
  })

const messageFromHelper = () =>
  defineTool({
    description:
      'Write to the assistant that has sent you out. After a question you wait for the answer; a message lets you go on. The author reads neither, and neither allows you more than your brief.',
    input: z.strictObject({ kind: z.enum(['message', 'question']), content }),
    async run({ kind, content: words }, context) {
      const { call } = context
      await context.write(
        (connection) => {
          // The helper gives no id of its own: the run that makes the call identifies it, so it
          // can't write in the name of another.
          const helper = findByRun(connection, call.runId)
          if (!helper) throw new DocumentError('HELPER_ENDED', 'Nobody has sent you out.')
          return sendMail(connection, {
            senderRunId: call.runId,
            subagentId: helper.id,
            from: 'child',
            kind,
            content: words,
          })
        },
        () => ({ ok: true, accepted: true }),
      )
      tellHelpersChanged()
      return { ok: true, accepted: true }
    },
  })

/**
 * An author's scope gets null in place of a tool, because only a helper has somebody to report to.
 */
export const reportTool = (scope: ToolScope) =>
  scope.role === 'author'
    ? null
    : defineTool({
        description:
          'Hand over before your last message: what came of your task, and what of it is not done. Say what is missing or in the way. Your writes are checked against the records.',
        input: subagentReportSchema,
        // Stores nothing itself: the report, already checked by the schema, is simply handed back
        // as the result.
        run: (report) => ({ reported: true, report }),
      })
