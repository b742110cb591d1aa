import { type ChildProcessByStdio, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { createInterface } from 'node:readline'
import type { Readable, Writable } from 'node:stream'
import { z } from 'zod'
import { parsedJson } from '../../../shared/json.ts'
import { VOICE_ERROR_REASONS, type VoiceState } from '../../../shared/voice/voice-state.ts'
import type { Page } from '../../ipc/index.ts'
import { runtimeAdmissionGate } from '../../runtime/index.ts'

/** What the transcriber says, one object a line. */
const MESSAGE = z.discriminatedUnion('type', [
  z.object({ type: z.literal('ready') }),
  z.object({ type: z.literal('preparing-model') }),
  z.object({ type: z.literal('partial'), text: z.string() }),
  z.object({ type: z.literal('final'), text: z.string() }),
  z.object({ type: z.literal('level'), rms: z.number() }),
  z.object({ type: z.literal('error'), reason: z.enum(VOICE_ERROR_REASONS) }),
])

type Listener = Pick<Page, 'push' | 'onGone'>

interface Capture {
  page: Listener
  program: ChildProcessByStdio<Writable, Readable, null>
  ended: Promise<void>
  isStopping: boolean
  hasFailed: boolean
}

const STOP_GRACE_MS = 2000

/** Listens to the microphone for one page at a time, by a program that writes down what it hears. */
export class SpeechEngine {
  readonly #findProgram: () => string | undefined
  #capture: Capture | undefined
  /** Begins when the capture before it has ended, unless it is stopped until then. */
  #next: { page: Listener } | undefined

  constructor(findProgram = () => process.env.LARKSPINDLE_TRANSCRIBER) {
    this.#findProgram = findProgram
  }

  isSupported(): boolean {
    const program = this.#findProgram()
    return program !== undefined && existsSync(program)
  }

  isCapturing(): boolean {
    return this.#capture !== undefined
  }

  async start(page: Listener, locale: string): Promise<void> {
    const { page: owner, isStopping, hasFailed } = this.#capture ?? {}
    if (owner === page && !isStopping && !hasFailed) return
    const forget = page.onGone(() => void this.stop(page))
    const ended = this.stop()
    const next = (this.#next = { page })
    await ended
    // Its page knows: who stopped it has said so.
    if (this.#next !== next) return forget()
    this.#next = undefined
    const program = this.#findProgram()
    if (program === undefined || runtimeAdmissionGate.isIntakeClosed()) {
      forget()
      page.push('voiceState', { phase: 'idle' } satisfies VoiceState)
      return
    }
    void this.#listen(page, program, locale).then(forget)
  }

  /** Resolves when the microphone is free. With a page, only what that page has begun ends. */
  async stop(page?: Listener): Promise<void> {
    const next = this.#next
    if (next && (!page || next.page === page)) {
      this.#next = undefined
      next.page.push('voiceState', { phase: 'idle' } satisfies VoiceState)
    }
    const capture = this.#capture
    if (capture && (!page || capture.page === page)) await this.#end(capture)
  }

  #end(capture: Capture): Promise<void> {
    if (!capture.isStopping) {
      capture.isStopping = true
      capture.program.stdin.end(`${JSON.stringify({ cmd: 'stop' })}\n`)
      const timer = setTimeout(() => capture.program.kill('SIGKILL'), STOP_GRACE_MS)
      void capture.ended.then(() => clearTimeout(timer))
    }
    return capture.ended
  }

  /** Resolves when the program has ended. */
  #listen(page: Listener, path: string, locale: string): Promise<void> {
    const say = (state: VoiceState) => page.push('voiceState', state)
    const program = spawn(path, [], { stdio: ['pipe', 'pipe', 'ignore'] })
    let resolve = () => {}
    const ended = new Promise<void>((done) => {
      resolve = done
    })
    const capture: Capture = { page, program, ended, isStopping: false, hasFailed: false }
    this.#capture = capture

    createInterface({ input: program.stdout }).on('line', (line) => {
      const { data: message } = MESSAGE.safeParse(parsedJson(line))
      if (message?.type === 'ready') say({ phase: 'listening' })
      if (message?.type === 'preparing-model') say({ phase: 'preparing-model' })
      if (message?.type === 'level') page.push('voiceLevel', { rms: message.rms })
      if (message?.type === 'partial' || message?.type === 'final')
        page.push('voiceTranscript', { text: message.text, final: message.type === 'final' })
      if (message?.type === 'error') {
        capture.hasFailed = true
        say({ phase: 'error', reason: message.reason })
        // It may go on listening, and its page may be unable to say so. What the page has begun since then stays.
        void this.#end(capture)
      }
    })
    const end = (code: number | null) => {
      if (this.#capture !== capture) return
      this.#capture = undefined
      if (!capture.hasFailed)
        say(capture.isStopping || code === 0 ? { phase: 'idle' } : { phase: 'error', reason: 'crashed' })
      resolve()
    }
    program.on('error', () => end(null))
    program.on('close', end)
    // One that has ended already says so by its end.
    program.stdin.on('error', () => {})
    program.stdin.write(`${JSON.stringify({ cmd: 'start', locale })}\n`)
    return ended
  }
}
