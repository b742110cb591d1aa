/*
 * Runs the speech engine and the language detector against real child processes. Small Node
 * scripts, written to a temporary folder, play the transcriber and the detector, and fake pages
 * record what is pushed to them. Because the processes answer in their own time, the tests poll
 * for a state before they take the next step.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { detectTtsLanguages } from './detect-languages.ts'
import { SpeechEngine } from './speech-engine.ts'

const folder = mkdtempSync(join(tmpdir(), 'voice-'))
afterAll(() => rmSync(folder, { recursive: true }))

/**
 * The first line names the Node that runs the tests and the mode makes the file executable, since
 * the engine spawns the bare path without arguments.
 */
function program(name: string, script: string): string {
  const path = join(folder, name)
  writeFileSync(path, `#!${process.execPath}\n${script}`)
  chmodSync(path, 0o755)
  return path
}
/** Says at once what it is to hear; "stop" ends it, unless it is deaf. */
const transcriber = (name: string, says: string, onStop = 'process.exit(0)') =>
  program(
    name,
    `const say = (text) => process.stdout.write(text)
    require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
      const { cmd, locale } = JSON.parse(line)
      if (cmd === 'stop') { ${onStop} } else { ${says} }
    })`,
  )

/**
 * Unsubscribing does nothing here, so close() calls each listener ever registered; one left from
 * an ended capture calls stop, which finds nothing of its page.
 */
function openPage() {
  const heard: unknown[] = []
  const gone: (() => void)[] = []
  const push = (channel: string, payload: unknown) => void heard.push([channel, payload])
  const onGone = (listener: () => void) => {
    gone.push(listener)
    return () => {}
  }
  return { heard, push, onGone, close: () => gone.forEach((listener) => listener()) }
}
const state = (phase: string, reason?: string) => ['voiceState', reason ? { phase, reason } : { phase }]

test('only the page that listens hears what is said, whole lines of known messages', async () => {
  // "ready" arrives in two writes, so it is heard only if the pieces are joined to a line.
  // "nonsense" and a level whose rms is text match no known message and must leave no trace. The
  // final text echoes the locale, which shows that it reached the program.
  const says = `say('{"type":"rea'); say('dy"}\\nnonsense\\n{"type":"level","rms":"loud"}\\n')
    say(JSON.stringify({ type: 'final', text: locale }) + '\\n')`
  const engine = new SpeechEngine(() => transcriber('listens', says))
  const [first, second] = [openPage(), openPage()]
  await engine.start(first, 'zh-CN')
  const spoken = (text: string) => [state('listening'), ['voiceTranscript', { text, final: true }]]
  await expect.poll(() => first.heard).toEqual(spoken('zh-CN'))

  // One microphone serves both pages: the first capture must end, and its page hear "idle", before
  // the second program is spawned.
  await engine.start(second, 'en-US')
  await expect.poll(() => second.heard).toEqual(spoken('en-US'))
  expect(first.heard).toEqual([...spoken('zh-CN'), state('idle')])
  // The first page owns nothing any more, so its stop must leave the second page's capture
  // running.
  await engine.stop(first)
  expect(engine.isCapturing()).toBe(true)
  second.close()
  await expect.poll(() => engine.isCapturing()).toBe(false)
})

// Exit code 3 with no message becomes "crashed", code 0 becomes "idle". A program that gave its
// reason has had its last word, so its exit code 1 adds no second state. That one closes its input
// instead of calling exit, and its line lacks a line break, so it is read only when the output
// ends.
test.each([
  ['dies', 'process.exit(3)', [state('error', 'crashed')]],
  [
    'says why',
    `say('{"type":"error","reason":"permission"}'); process.exitCode = 1; process.stdin.destroy()`,
    [state('error', 'permission')],
  ],
  ['has nothing more to say', 'process.exit(0)', [state('idle')]],
])('a program that %s leaves one last word', async (name, says, heard) => {
  const engine = new SpeechEngine(() => transcriber(name.replaceAll(' ', '-'), says))
  const page = openPage()
  await engine.start(page, 'en-US')
  await expect.poll(() => engine.isCapturing()).toBe(false)
  expect(page.heard).toEqual(heard)
})

test('a program that does not stop is ended, and one that is not there is no microphone', async () => {
  // "return" ignores the stop command, so only the kill after the grace period of 2000 ms ends
  // this program. It still counts as "idle", because the stop was asked for.
  const engine = new SpeechEngine(() => transcriber('deaf', `say('{"type":"ready"}\\n')`, 'return'))
  const page = openPage()
  await engine.start(page, 'en-US')
  await expect.poll(() => page.heard).toHaveLength(1)
  await engine.stop()
  expect(page.heard).toEqual([state('listening'), state('idle')])
  expect(new SpeechEngine(() => join(folder, 'nowhere')).isSupported()).toBe(false)
})

test('a page that leaves while it waits for the microphone does not get it, unless it asks again', async () => {
  const engine = new SpeechEngine(() =>
    transcriber('slow', `say('{"type":"ready"}\\n')`, 'setTimeout(() => process.exit(0), 100)'),
  )
  const [first, second] = [openPage(), openPage()]
  await engine.start(first, 'en-US')
  await expect.poll(() => first.heard).toHaveLength(1)
  // Not awaited: the first program takes 100 ms to exit after its stop, and in that time the
  // second page only waits its turn.
  const waiting = engine.start(second, 'en-US')
  await engine.stop(second)
  expect(second.heard).toEqual([state('idle')])
  await waiting
  expect(engine.isCapturing()).toBe(false)

  await engine.start(first, 'en-US')
  // All three calls run before the first capture has ended. The stop withdraws the first start and
  // says "idle"; the last start alone is still current when the microphone is free. The other
  // "idle" in the expected list is from the stop further up.
  const starts = [engine.start(second, 'en-US'), engine.stop(second), engine.start(second, 'en-US')]
  await Promise.all(starts)
  await expect.poll(() => second.heard).toEqual([state('idle'), state('idle'), state('listening')])
  await engine.stop()
})

test('a program that fails twice does not end the dictation that was begun after it', async () => {
  // The zh-CN run fails at once, is told to stop for that, and fails again 200 ms later. By then
  // the en-US start is waiting, and the second failure must not withdraw it.
  const fail = `say('{"type":"error","reason":"permission"}\\n')`
  const says = `if (locale === 'zh-CN') ${fail}; else say('{"type":"ready"}\\n')`
  const engine = new SpeechEngine(() =>
    transcriber('fails-twice', says, `setTimeout(() => { ${fail}; process.exit(0) }, 200)`),
  )
  const page = openPage()
  await engine.start(page, 'zh-CN')
  await expect.poll(() => page.heard).toHaveLength(1)
  await engine.start(page, 'en-US')
  const failed = state('error', 'permission')
  await expect.poll(() => page.heard).toEqual([failed, failed, state('listening')])
  await engine.stop()
})

test('languages are known only from a whole answer', async () => {
  const input = { paragraphs: ['潮', 'Tide'], context: '' }
  const known = { language: 'zh', confidence: 1 }
  // Stringified twice: once for the JSON that is printed, once to make it a literal in the script.
  // The file is named by the number of paragraphs, so answers of different lengths do not
  // overwrite each other.
  const answers = (paragraphs: unknown[]) =>
    program(
      `detects-${paragraphs.length}`,
      `console.log(${JSON.stringify(JSON.stringify({ paragraphs, context: known }))})`,
    )
  expect(await detectTtsLanguages(input, answers([known, known]))).toEqual({
    paragraphs: [known, known],
    context: known,
  })
  // One result for two paragraphs, a path without a program and no path at all give the same
  // outcome: nothing is known, not even the part that was answered.
  const unknown = { language: null, confidence: 0 }
  for (const detector of [answers([known]), join(folder, 'nowhere'), undefined])
    expect(await detectTtsLanguages(input, detector)).toEqual({
      paragraphs: [unknown, unknown],
      context: unknown,
    })
})
