import { closeSync, constants, fstatSync, openSync, readFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import { parsedJson } from '../../../shared/json.ts'
import { type Env, type LocalDataPaths, systemEnv, writeDurableFile } from '../../runtime/index.ts'
import { DIAGNOSTIC_LIMITS } from './limits.ts'

const CONTROL_FILE = 'harness-diagnostics-control.json'
const MAX_CONTROL_BYTES = 2048
/** How long a recording may go on after somebody has stopped it. */
const READ_AGAIN_MS = 1000

const lease = z.object({
  id: z.uuid(),
  sessionId: z.string().regex(/^[\w-]{1,128}$/),
  includeChildren: z.boolean(),
  expiresAt: z.number().int(),
})
type CaptureLease = z.infer<typeof lease>

/**
 * Which conversation is recorded, and until when. It stands in a file, since whoever starts and ends a recording is another
 * process than the program that records.
 */
export class DiagnosticCaptureControl {
  readonly #path: string
  readonly #env: Env
  #known: CaptureLease | null = null
  #readAt = Number.NEGATIVE_INFINITY

  constructor({ logsPath }: Pick<LocalDataPaths, 'logsPath'>, env: Env = systemEnv) {
    this.#path = join(logsPath, CONTROL_FILE)
    this.#env = env
  }

  async enable(request: {
    sessionId: string
    durationMs: number
    includeChildren: boolean
  }): Promise<CaptureLease> {
    const { sessionId, durationMs, includeChildren } = request
    const isInTime =
      Number.isSafeInteger(durationMs) && durationMs >= 1 && durationMs <= DIAGNOSTIC_LIMITS.maxDurationMs
    const next = { id: this.#env.uuid(), sessionId, includeChildren, expiresAt: this.#env.now() + durationMs }
    if (!isInTime || !lease.safeParse(next).success)
      throw new Error('Invalid diagnostic session or duration (maximum 20 minutes).')
    await writeDurableFile(this.#path, JSON.stringify(next))
    return next
  }

  async disable(): Promise<void> {
    await rm(this.#path, { force: true })
  }

  /** What records this conversation now, or the one that has sent it out. */
  permission(sessionId: string, parentSessionId: string | null): CaptureLease | null {
    const now = this.#env.monotonic()
    if (now - this.#readAt >= READ_AGAIN_MS) {
      this.#known = this.#read()
      this.#readAt = now
    }
    const known = this.#known
    if (!known || known.expiresAt <= this.#env.now()) return null
    const isMeant =
      known.sessionId === sessionId || (known.includeChildren && known.sessionId === parentSessionId)
    return isMeant ? known : null
  }

  #read(): CaptureLease | null {
    let file: number | undefined
    try {
      // Windows has no such flag, and no links that ordinary users can make.
      file = openSync(this.#path, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0))
      const { size } = fstatSync(file)
      const read = lease.safeParse(size <= MAX_CONTROL_BYTES ? parsedJson(readFileSync(file, 'utf8')) : null)
      const latest = this.#env.now() + DIAGNOSTIC_LIMITS.maxDurationMs
      return read.success && read.data.expiresAt <= latest ? read.data : null
    } catch {
      return null
    } finally {
      if (file !== undefined) closeSync(file)
    }
  }
}
