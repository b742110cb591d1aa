import { z } from 'zod'
import {
  type IpcEnvelope,
  type RefusalReason,
  type RequestInput,
  type RequestKey,
  type RequestResult,
  type RequestRule,
  REQUESTS,
  serializeIpcError,
} from '../../shared/requests/index.ts'
import { accountRuntime, type AccountRuntimeBoundary, warnErrorMetadata } from '../runtime/index.ts'
import { AppIpcError } from './errors/app-errors.ts'
import { sanitizeError } from './errors/sanitize-error.ts'
import type { Page } from './page.ts'

/** What a handler learns besides its input. */
interface RequestEvent {
  page: Page
}

interface IncomingRequest {
  channel: string
  /** The envelope first, then what the page sent. */
  args: readonly unknown[]
  /** The address of the asking frame, which is the top frame of its window. */
  url: string
  page: Page
}

/** The two requests of the account-switch handshake outlive every account. */
const HANDSHAKE_CHANNELS: readonly string[] = ['authAccountEditorsSaved', 'authAccountRendererReady']

type AnyHandler = (event: RequestEvent, input: unknown) => unknown
const handlers = new Map<string, AnyHandler>()

/** For a request without input. */
export const noInput = z.unknown().transform((): void => undefined)

/** With every optional field there, at any depth. */
type Whole<T> = T extends Uint8Array
  ? T
  : T extends object
    ? { [Name in keyof T]-?: Whole<Exclude<T[Name], undefined>> }
    : T

/** A schema drops each field that it does not name, so it has to name the optional ones as well. */
type NamesAllOf<Input, Schema extends z.ZodType> =
  Whole<z.output<Schema>> extends Whole<Input>
    ? unknown
    : { 'The schema leaves out a field of the input': Whole<Input> }

/** Offers one request to the pages until the account leaves. The handler gets its input checked. */
export function answer<K extends RequestKey, Schema extends z.ZodType<RequestInput<K>>>(
  channel: K,
  schema: Schema & NamesAllOf<RequestInput<K>, Schema>,
  handler: (input: z.output<Schema>, event: RequestEvent) => RequestResult<K> | Promise<RequestResult<K>>,
): void {
  if (!Object.hasOwn(REQUESTS, channel)) throw new Error(`IPC channel is not allowlisted: ${channel}`)
  if (handlers.has(channel)) throw new Error(`The request ${channel} is answered twice.`)
  handlers.set(channel, (event, input) => handler(parseIpcInput<Schema>(channel, schema, input), event))
}

/** Takes every handler of the account that leaves; the next mount registers them anew. */
export function clearAccountIpcHandlers(): void {
  for (const channel of handlers.keys()) if (!HANDSHAKE_CHANNELS.includes(channel)) handlers.delete(channel)
}

function parseIpcInput<Schema extends z.ZodType>(
  channel: RequestKey,
  schema: Schema,
  input: unknown,
): z.output<Schema> {
  const parsed = schema.safeParse(input)
  if (parsed.success) return parsed.data
  const issues = parsed.error.issues.map(({ path, message }) => ({ path: path.join('.'), message }))
  const [first] = parsed.error.issues
  const isTooLong = first?.code === 'too_big' && first.origin === 'string'
  const refused = new AppIpcError('VALIDATION_FAILED', 'Invalid IPC input.', {
    issues,
    ...(isTooLong && { reason: 'too_long' satisfies RefusalReason, limit: Number(first.maximum) }),
  })
  // Nothing that an author could mend: the page and the request disagree. Deeper names may be the author's own.
  if (!isTooLong) {
    const field = String(first?.path[0] ?? '')
    warnErrorMetadata('[ipc] a page has sent what its request does not take', refused, {
      ids: { channel, field },
    })
  }
  throw refused
}

const ruleOf = (channel: string): RequestRule | undefined =>
  Object.hasOwn(REQUESTS, channel) ? REQUESTS[channel as RequestKey] : undefined

export function mayInvokeAccountChannel(account: AccountRuntimeBoundary, channel: string): boolean {
  if (HANDSHAKE_CHANNELS.includes(channel)) return true
  const rule = ruleOf(channel)
  if (account.isChanging) return account.userId !== null && rule?.saves === true
  return account.isAccessible || rule?.signedOut === true
}

/** Codes of failures that are nobody's decision and no rule: why it happened, only the log can say. */
const FAULTS = ['UNKNOWN', 'SERVER', 'CHAPTER_RECOVERY_REQUIRED']

/**
 * Answers one request of a page, in a fixed order of checks: who asks, for which account, whether the
 * channel may be used now, and afterwards whether the account is still the same. A failure leaves as an
 * error whose message is the serialised record and nothing else.
 */
export async function answerRequest(request: IncomingRequest, pageOrigin: string): Promise<unknown> {
  try {
    if (!isTrustedSenderFrame(request.url, pageOrigin)) throw new Error('IPC sender is not trusted.')
    return await answerTrusted(request)
  } catch (error) {
    const record = sanitizeError(error)
    if (FAULTS.includes(record.code))
      warnErrorMetadata('[ipc] a request has failed', error, { ids: { channel: request.channel } })
    throw new Error(serializeIpcError(record))
  }
}

function isTrustedSenderFrame(url: string, pageOrigin: string): boolean {
  return URL.canParse(url) && new URL(url).origin === pageOrigin
}

async function answerTrusted({ channel, args, page }: IncomingRequest): Promise<unknown> {
  const account = accountRuntime
  const [envelope, input] = args
  const { generation } = account
  if (channel !== 'authAccountRendererReady' && generationOf(envelope) !== generation) {
    throw new AppIpcError('UNAUTHENTICATED', 'ACCOUNT_CONTEXT_EXPIRED')
  }
  if (!mayInvokeAccountChannel(account, channel)) {
    const isSignedOut = account.userId === null && !account.isChanging
    throw new AppIpcError('UNAUTHENTICATED', isSignedOut ? 'SIGN_IN_REQUIRED' : 'UNAUTHENTICATED')
  }
  const handler = handlers.get(channel)
  if (!handler) throw new AppIpcError('NOT_FOUND', 'Nothing answers this request.')

  const result = await account.run(() => handler({ page }, input))
  const isExempt = ruleOf(channel)?.changesIdentity === true
  // A save that meets an account switch must hear that it succeeded, or the switch would wait for it for ever.
  if (!isExempt && (account.generation !== generation || !mayInvokeAccountChannel(account, channel))) {
    throw new AppIpcError('UNAUTHENTICATED', 'UNAUTHENTICATED')
  }
  return result
}

function generationOf(envelope: unknown): unknown {
  return (envelope as Partial<IpcEnvelope> | null | undefined)?.accountGeneration
}
