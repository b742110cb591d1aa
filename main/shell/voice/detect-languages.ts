import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { z } from 'zod'
import type { DetectedLanguage, VoiceRequests } from '../../../shared/voice/requests.ts'

type Detection = VoiceRequests['ttsDetectLanguages']

const DETECTED = z.object({ language: z.string().nullable(), confidence: z.number() })
const ANSWER = z.object({ paragraphs: z.array(DETECTED), context: DETECTED })
const LIMITS = { timeout: 5000, maxBuffer: 131_072 }
const UNKNOWN: DetectedLanguage = { language: null, confidence: 0 }

/** Asks the program that can tell languages. Without one, or when it fails, none is known. */
export async function detectTtsLanguages(
  input: Detection['input'],
  program = process.env.LARKSPINDLE_LANGUAGE_DETECTOR,
): Promise<Detection['result']> {
  const nothing = { paragraphs: input.paragraphs.map(() => UNKNOWN), context: UNKNOWN }
  if (!program) return nothing
  try {
    const running = promisify(execFile)(program, [], LIMITS)
    running.child.stdin?.on('error', () => {})
    running.child.stdin?.end(JSON.stringify(input))
    const answer = ANSWER.parse(JSON.parse((await running).stdout))
    return answer.paragraphs.length === input.paragraphs.length ? answer : nothing
  } catch {
    return nothing
  }
}
