/*
 * Builds the frozen object through which a page reaches the main process. Two tables drive it:
 * each entry of `REQUESTS` becomes a function that sends through the connection, and each entry of
 * `PAYLOADS` becomes a subscription that checks what is pushed before the listener sees it. The
 * streamed members are laid over the result last, and the types above the builder derive the same
 * shape from the same tables.
 */
import type { HostConnection } from '../shared/host-connection.ts'
import {
  PUSHES,
  type PushKey,
  type RequestInput,
  type RequestKey,
  type RequestResult,
  REQUESTS,
} from '../shared/requests/index.ts'
import { type Check, REJECTED } from './checks.ts'
import { type Connection, createConnection } from './connection.ts'
import { PAYLOADS } from './payloads.ts'
import { createStreams } from './streams.ts'

type Requests = typeof REQUESTS
type Pushes = typeof PUSHES

/** A page may hand over a file as it is: it arrives as its bytes. */
type Sent<Input> = Input extends { bytes: Uint8Array }
  ? Omit<Input, 'bytes'> & { bytes: Uint8Array | Blob }
  : Input

/** A member that takes plain values gets them one by one, all others one record or nothing. */
type RequestArguments<K extends RequestKey> = Requests[K] extends {
  takes: infer Names extends readonly string[]
}
  ? {
      /**
       * Keeps the order of `takes`: with `['id', 'status']` the member is called as `(id,
       * status)`, each typed by the input field of that name.
       */
      [Index in keyof Names]: Names[Index] extends keyof RequestInput<K>
        ? RequestInput<K>[Names[Index]]
        : unknown
    }
  : RequestInput<K> extends void
    ? []
    : undefined extends RequestInput<K>
      ? [input?: Sent<RequestInput<K>>]
      : [input: Sent<RequestInput<K>>]
type RequestMember<K extends RequestKey> = (...args: RequestArguments<K>) => Promise<RequestResult<K>>

/**
 * Derived from the check itself, so a changed check also changes what listeners are typed to
 * receive.
 */
type PayloadOf<K extends PushKey> = K extends keyof typeof PAYLOADS
  ? (typeof PAYLOADS)[K] extends Check<infer T>
    ? T
    : never
  : never
type PushMember<K extends PushKey> = (listener: (payload: PayloadOf<K>) => void) => () => void

/** Member names without a dot, and those of one group. */
type Plain<Name> = Name extends `${string}.${string}` ? never : Name
/**
 * For the group `voice`, `voice.onState` yields `onState`; other names yield `never`, which drops
 * them from the mapped type.
 */
type InGroup<Name, Group extends string> = Name extends `${Group}.${infer Member}` ? Member : never
type PushName<K extends PushKey> = Pushes[K] extends { member: infer Name extends string } ? Name : never
type Group<Name extends string> = {
  [K in RequestKey as InGroup<Requests[K]['member'], Name>]: RequestMember<K>
} & { [K in PushKey as InGroup<PushName<K>, Name>]: PushMember<K> }

type Streams = ReturnType<typeof createStreams>

/** Everything a page can ask of the main process, and everything it can be told. */
export type QuillVaneApi = Omit<
  { [K in RequestKey as Plain<Requests[K]['member']>]: RequestMember<K> },
  keyof Streams
> & { [K in PushKey as Plain<PushName<K>>]: PushMember<K> } & Streams &
  Pick<Connection, 'onSignInRequired'> & {
    attachments: Group<'attachments'>
    assistantImages: Group<'assistantImages'>
    voice: Group<'voice'>
    tts: Group<'tts'>
  }

export function createQuillVaneApi(host: HostConnection): QuillVaneApi {
  const connection = createConnection(host)
  const api: Record<string, unknown> = { onSignInRequired: connection.onSignInRequired }

  for (const [channel, rule] of Object.entries(REQUESTS)) {
    const takes: readonly string[] | undefined = 'takes' in rule ? rule.takes : undefined
    // Left out rather than sent: on its way it would become null, which is no missing input.
    const send = (input?: unknown) =>
      connection.invokeIpc(channel as RequestKey, ...(input === undefined ? [] : [input]))
    addMember(api, rule.member, takes ? (...values: unknown[]) => send(recordOf(takes, values)) : send)
  }
  for (const [channel, check] of Object.entries(PAYLOADS)) {
    const { member } = PUSHES[channel as keyof typeof PAYLOADS]
    addMember(api, member, (listener: (payload: unknown) => void) =>
      connection.listen(channel, (pushed) => {
        const payload = check(pushed)
        // Compared with the symbol rather than tested for truth, because a signal passes its check
        // as `undefined` and must still call the listener.
        if (payload !== REJECTED) listener(payload)
      }),
    )
  }
  // Has to follow both loops: a streamed member replaces a plain one of the same name, as the
  // `Omit` in `QuillVaneApi` says.
  Object.assign(api, createStreams(connection))
  return deepFreeze(api) as unknown as QuillVaneApi
}

/**
 * Pairs by position; a value that was not given leaves its name in the record with `undefined`.
 */
function recordOf(names: readonly string[], values: readonly unknown[]): Record<string, unknown> {
  return Object.fromEntries(names.map((name, index) => [name, values[index]]))
}

function addMember(api: Record<string, unknown>, path: string, member: unknown): void {
  const [group, name] = path.split('.')
  if (name === undefined) api[path] = member
  else api[group!] = { ...(api[group!] as object | undefined), [name]: member }
}

/**
 * Reaches one level down, which covers the groups. It must run last, as no member can be added to
 * a frozen object.
 */
function deepFreeze(object: Record<string, unknown>): object {
  for (const value of Object.values(object))
    if (typeof value === 'object' && value !== null) Object.freeze(value)
  return Object.freeze(object)
}
