/*
 * Runs ripgrep as a child process over a given list of texts and turns its JSON output, line by
 * line, into found lines with short excerpts. A timer, the caller's abort signal and a bound on
 * the length of one output line can each kill the process. They share one variable that keeps the
 * first reason to stop, and once the output has ended this reason, or else the exit status,
 * decides between a result and a SearchFailedError.
 */
import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { z } from 'zod'
import { parsedJson } from '../../../shared/json.ts'

export interface SearchInput {
  query: string
  /** In the syntax of the search program; otherwise the query is found as it stands. */
  isRegex: boolean
  ignoresCase: boolean
}

export interface FoundLine {
  path: string
  line: number
  /** What stands around the first hit of the line. */
  excerpt: string
}

export type SearchFailure = 'bad_pattern' | 'too_much' | 'failed'

export class SearchFailedError extends Error {
  override name = 'SearchFailedError'
  readonly reason: SearchFailure
  constructor(reason: SearchFailure) {
    super(`The search failed: ${reason}`)
    this.reason = reason
  }
}

const TIMEOUT_MS = 10_000
/** A text without line ends comes as one line. */
const MAX_LINE_BYTES = 16 * 1024 * 1024
const EXCERPT_CHARS = 300

const foundEvent = z.object({
  type: z.literal('match'),
  data: z.object({
    path: z.object({ text: z.string() }),
    lines: z.object({ text: z.string() }),
    line_number: z.number(),
    submatches: z.array(z.object({ start: z.number() })),
  }),
})

/** Finds lines in texts, file after file, and stops at the last one that is wanted. */
export async function searchTexts(
  paths: readonly string[],
  { query, isRegex, ignoresCase }: SearchInput,
  { most, signal }: { most: number; signal?: AbortSignal },
): Promise<FoundLine[]> {
  // Without a path ripgrep would search the working directory instead.
  if (paths.length === 0 || most <= 0) return []
  const { rgPath } = await import('@vscode/ripgrep')
  // --max-count holds for one file at a time, so the loop below counts again over all of them.
  const how = [
    '--json',
    '--no-config',
    '--threads=1',
    `--max-count=${most}`,
    ...(isRegex ? [] : ['--fixed-strings']),
    ...(ignoresCase ? ['--ignore-case'] : []),
  ]
  // The `--` keeps a query such as "-v" from being read as an option.
  const program = spawn(rgPath, [...how, '--', query.normalize('NFC'), ...paths], {
    stdio: ['ignore', 'pipe', 'ignore'],
    windowsHide: true,
  })
  const ended = new Promise<number | null>((resolve, reject) => {
    program.once('error', () => reject(new SearchFailedError('failed')))
    program.once('close', resolve)
  })
  // The real await comes only after the output is read; without this handler an early rejection
  // would count as unhandled.
  ended.catch(() => {})
  let stopped: SearchFailure | 'enough' | undefined
  const stop = (reason: typeof stopped) => {
    // The first reason wins: an abort that follows 'enough' doesn't turn a full result into a
    // failure.
    stopped ??= reason
    program.kill()
  }
  const timer = setTimeout(() => stop('too_much'), TIMEOUT_MS)
  const abort = () => stop('failed')
  signal?.addEventListener('abort', abort, { once: true })
  try {
    const found: FoundLine[] = []
    let unfinished = 0
    program.stdout.on('data', (piece: Buffer) => {
      // Bytes since the last line end, that byte included: a piece of 10 bytes with its last line
      // end at index 7 leaves 3. It is measured here because readline holds a line back until it
      // is complete.
      unfinished = piece.includes(0x0a) ? piece.length - piece.lastIndexOf(0x0a) : unfinished + piece.length
      if (unfinished > MAX_LINE_BYTES) stop('too_much')
    })
    for await (const line of createInterface({ input: program.stdout })) {
      const { data: event } = foundEvent.safeParse(parsedJson(line))
      // Lines still buffered after a stop are passed over, so there are never more than `most`.
      if (!event || stopped) continue
      const { path, lines, line_number, submatches } = event.data
      const excerpt = excerptOf(lines.text, submatches[0]?.start ?? 0)
      found.push({ path: path.text, line: line_number, excerpt })
      if (found.length === most) stop('enough')
    }
    const status = await ended
    if (stopped && stopped !== 'enough') throw new SearchFailedError(stopped)
    // 0: found, 1: nothing there.
    if (!stopped && status !== 0 && status !== 1)
      throw new SearchFailedError(status === 2 ? 'bad_pattern' : 'failed')
    return found
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', abort)
  }
}

/** The program counts bytes. */
function excerptOf(line: string, hitByte: number): string {
  const text = line.replace(/[\r\n]+$/, '')
  if (text.length <= EXCERPT_CHARS) return text
  // From bytes to UTF-16 units: after 100 Chinese characters of three bytes each, byte 300 becomes
  // index 100.
  const hit = Buffer.from(text).toString('utf8', 0, hitByte).length
  // A third of the excerpt stands before the hit, unless an end of the line is near. In 5000
  // characters a hit at 1000 starts the excerpt at 900, one at 4950 starts it at 4700.
  const start = Math.max(0, Math.min(hit - EXCERPT_CHARS / 3, text.length - EXCERPT_CHARS))
  return text.slice(start, start + EXCERPT_CHARS)
}
