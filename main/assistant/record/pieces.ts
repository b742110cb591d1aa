import { type Env, type LocalDatabase, statement, systemEnv } from '../../runtime/index.ts'
import { type NewRunEvent, writeRunEvents } from './journal.ts'
import { recordPorts } from './ports.ts'

/**
 * How much a page may lag behind the model. Only time decides: each write holds the whole text, and a server that sends a
 * megabyte at once would have it stored and told thousands of times.
 */
const FLUSH_INTERVAL_MS = 80

/** A piece of what a model says, as it comes in. */
type StreamedPiece = { stepSequence: number } & (
  | { kind: 'text'; segmentId: string; text: string; phase: 'provisional' | 'final' }
  | { kind: 'reasoning'; delta: string }
  | { kind: 'args'; toolCallId: string; toolName: string; delta: string }
)

const CONTENTS = { text: 'said', reasoning: 'thought', args: 'args' } as const

interface Stretch {
  piece: StreamedPiece
  key: string
  text: string
  /** How much of the text is stored. */
  stored: number
  storedAt: number
  startedAt: number
  /** Of the stored text's event, which the next one replaces. */
  sequence?: number
  startedSequence?: number
  /** Its text. */
  kept?: string
}

interface RunPieces {
  push(piece: StreamedPiece): Promise<void>
  /** Before anything else is written about the run, so that it stands behind what was said before it. */
  flush(): Promise<void>
}

/**
 * Stores streamed pieces in larger ones. One stretch is open at a time and ends when a piece of another kind comes, so
 * whoever reads the journal later finds everything in the order in which it was said. Text is stored whole each time
 * and replaces what was stored of it before; reasoning and arguments as what came since.
 */
export function createRunPieces(database: LocalDatabase, runId: string, env: Env = systemEnv): RunPieces {
  let open: Stretch | undefined
  let timer: NodeJS.Timeout | undefined
  let storing: Promise<void> = Promise.resolve()
  /** Of a write that nobody waited for. Nothing is lost by it: the text stays here until a write succeeds. */
  let failure: { error: unknown } | undefined

  function store(stretch: Stretch, phase: 'provisional' | 'final'): Promise<void> {
    clearTimeout(timer)
    timer = undefined
    const stored = storing.then(() => write(stretch, phase))
    storing = stored.catch(() => {})
    return stored
  }

  async function write(stretch: Stretch, phase: 'provisional' | 'final'): Promise<void> {
    const { piece, text, sequence, startedAt, startedSequence } = stretch
    const length = text.length
    if (length === stretch.stored && (phase === 'provisional' || piece.kind !== 'text')) return
    const news = text.slice(stretch.stored)
    const event = await writeRunEvents(
      database,
      (connection, append) => {
        const eventOf = (): NewRunEvent | undefined => {
          const { stepSequence } = piece
          const isText = piece.kind === 'text'
          const place = {
            runId,
            kind: CONTENTS[piece.kind],
            toolName: piece.kind === 'args' ? piece.toolName : undefined,
            phase: isText ? phase : 'provisional',
          } as const
          const kept = recordPorts.whatMayBeStored(connection, place, isText ? text : news)
          if (kept === null || (phase === 'provisional' && isText && kept === stretch.kept)) return undefined
          stretch.kept = kept
          if (piece.kind === 'args') {
            const payload = { toolCallId: piece.toolCallId, delta: kept }
            return { runId, eventType: 'tool_call_args', payload }
          }
          if (piece.kind === 'reasoning') {
            const payload = { segmentId: 'reasoning', text: kept, phase: 'final' as const, stepSequence }
            return { runId, eventType: 'reasoning_snapshot', payload }
          }
          const { segmentId } = piece
          const payload = { segmentId, text: kept, phase, stepSequence, startedSequence, startedAt }
          return { runId, eventType: 'text_snapshot', payload }
        }
        const next = eventOf()
        if (!next) return undefined
        const appended = append(next)
        if (sequence !== undefined)
          statement(connection, 'DELETE FROM ai_assistant_run_events WHERE run_id = ? AND sequence = ?').run(
            runId,
            sequence,
          )
        return appended
      },
      'streamed',
    )
    stretch.stored = length
    stretch.storedAt = env.monotonic()
    if (event && piece.kind === 'text') {
      stretch.sequence = event.sequence
      stretch.startedSequence ??= event.sequence
    }
  }

  function throwFailure(): void {
    if (!failure) return
    const { error } = failure
    failure = undefined
    throw error
  }

  async function end(): Promise<void> {
    if (!open) return
    const ending = open
    await store(ending, 'final')
    if (open === ending) open = undefined
  }

  return {
    async push(piece) {
      throwFailure()
      const key = keyOf(piece)
      if (open && open.key !== key) await end()
      open ??= {
        piece,
        key,
        text: '',
        stored: 0,
        storedAt: Number.NEGATIVE_INFINITY,
        startedAt: env.now(),
      }
      const stretch = open
      stretch.text = piece.kind === 'text' ? piece.text : stretch.text + piece.delta
      if (piece.kind === 'text' && piece.phase === 'final') return end()
      const waited = env.monotonic() - stretch.storedAt
      if (waited >= FLUSH_INTERVAL_MS) return store(stretch, 'provisional')
      timer ??= setTimeout(() => {
        store(stretch, 'provisional').catch((error: unknown) => {
          failure = { error }
        })
      }, FLUSH_INTERVAL_MS - waited)
      return undefined
    },
    async flush() {
      throwFailure()
      await end()
      await storing
    },
  }
}

const keyOf = (piece: StreamedPiece): string =>
  [
    piece.kind,
    piece.stepSequence,
    piece.kind === 'text' ? piece.segmentId : piece.kind === 'args' ? piece.toolCallId : '',
  ].join(' ')
