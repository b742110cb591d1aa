/*
 * Sends requests through answerRequest as a page would and checks which are answered, refused or
 * logged. The tests share two pieces of module state, the handler map and accountRuntime, so each
 * one registers its own handlers and moves the account with switchTo, and afterEach puts both
 * back. A refusal comes out of ask as the string "code: message", which lets answers and refusals
 * be compared in the same way.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { z } from 'zod'
import { readIpcError, type RequestKey } from '../../shared/requests/index.ts'
import { accountRuntime, LocalDataWriteError } from '../runtime/index.ts'
import { AppIpcError } from './errors/app-errors.ts'
import { answer, answerRequest, clearAccountIpcHandlers } from './gateway.ts'
import type { Page } from './page.ts'

const ORIGIN = 'https://pages.invalid'
const page: Page = { id: 'p', windowId: 'w', push: () => {}, onGone: () => () => {} }

/**
 * The defaults are evaluated at each call, so a request carries the generation that is current
 * when it is asked; -1 stands for a page left behind.
 */
async function ask(
  channel: string,
  { generation = accountRuntime.generation, input = undefined as unknown, url = `${ORIGIN}/#/` } = {},
) {
  // Without this await a rejection would leave the function past the catch below.
  try {
    return await answerRequest(
      { channel, args: [{ accountGeneration: generation }, input], url, page },
      ORIGIN,
    )
  } catch (error) {
    const { code, message } = readIpcError((error as Error).message) ?? {}
    return `${code}: ${message}`
  }
}

function switchTo(userId: string | null) {
  if (!accountRuntime.beginChange(userId)) return
  accountRuntime.replace(userId)
  accountRuntime.finishChange()
}

accountRuntime.select(null)
// Several tests answer projectGet, and answer throws for a channel that still has a handler, so
// the map must be emptied in between.
afterEach(() => {
  clearAccountIpcHandlers()
  switchTo(null)
})

test('signed out, reads are answered and writes ask to sign in', async () => {
  answer('projectList', z.any(), () => [])
  answer('projectCreate', z.any(), () => 'made' as never)
  expect(() => answer('projectList', z.any(), () => [])).toThrow('answered twice')
  expect(await ask('projectList')).toEqual([])
  // The handler is registered, yet the account check comes before the lookup. After switchTo the
  // same handler answers.
  expect(await ask('projectCreate')).toBe('UNAUTHENTICATED: SIGN_IN_REQUIRED')
  switchTo('lin')
  expect(await ask('projectCreate')).toBe('made')
})

test('a request is refused for its sender first, then for its generation, then for its channel', async () => {
  // Wrong in both sender and generation: the message that comes back shows which check ran first.
  const elsewhere = { url: 'https://elsewhere.invalid/', generation: -1 }
  expect(await ask('projectCreate', elsewhere)).toBe('UNKNOWN: IPC sender is not trusted.')
  expect(await ask('projectCreate', { generation: -1 })).toBe('UNAUTHENTICATED: ACCOUNT_CONTEXT_EXPIRED')
  expect(await ask('toString')).toBe('UNAUTHENTICATED: SIGN_IN_REQUIRED')
  // Getting as far as the missing handler means that this channel may be used while signed out;
  // otherwise the answer would be SIGN_IN_REQUIRED.
  expect(await ask('hostedBatchGetProjectBatch')).toBe('NOT_FOUND: Nothing answers this request.')
  expect(() => answer('toString' as RequestKey, z.any(), () => null)).toThrow(
    'IPC channel is not allowlisted: toString',
  )
})

test('what fails unexpectedly leaves a line with its request, and no word of the author’s', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {})
  switchTo('lin')
  answer('projectUpdateMetadata', z.any(), () => {
    throw new LocalDataWriteError(new Error('could not write "The Ferry"'))
  })
  answer('chapterYjsStageUpdate', z.any(), () => {
    throw Object.assign(new Error('could not write "The Ferry"'), { code: 'CHAPTER_RECOVERY_REQUIRED' })
  })
  answer('projectGet', z.any(), () => {
    throw new AppIpcError('NOT_FOUND', 'There is no such novel.')
  })
  answer('chapterGet', z.object({ id: z.string() }), () => null)
  expect(await ask('chapterGet', { input: { id: 7 } })).toBe('VALIDATION_FAILED: Invalid IPC input.')
  expect(await ask('chapterYjsStageUpdate')).toMatch('CHAPTER_RECOVERY_REQUIRED')
  expect(await ask('projectUpdateMetadata')).toBe('UNKNOWN: Local data write failed.')
  expect(await ask('projectGet')).toBe('NOT_FOUND: There is no such novel.')
  const lines = warned.mock.calls.map(([line]) => String(line))
  // Four requests fail but three leave a line. NOT_FOUND is a decision and not among FAULTS; the
  // invalid input isn't either, but parseIpcInput logs it itself, with the top-level field.
  expect(lines).toEqual([
    expect.stringMatching(/^\[ipc\] .* channel=chapterGet field=id/),
    expect.stringMatching(/^\[ipc\] .* channel=chapterYjsStageUpdate/),
    expect.stringMatching(/^\[ipc\] .*LocalDataWriteError.* channel=projectUpdateMetadata/),
  ])
  expect(lines.join()).not.toContain('Ferry')
  warned.mockRestore()
})

test('during a switch only saves get through, and they hear that they succeeded', async () => {
  switchTo('lin')
  let finish = () => {}
  const held = new Promise<void>((resolve) => (finish = resolve))
  answer('chapterYjsCommitUpdate', z.any(), async () => held.then(() => 'committed' as never))
  answer('projectGet', z.any(), async () => held.then(() => 'novel' as never))
  // Both handlers start at once, since nothing before them awaits, so both requests pass the first
  // account check before beginChange and then wait on held.
  const [commit, read] = [ask('chapterYjsCommitUpdate'), ask('projectGet')]
  accountRuntime.beginChange('mei')
  const late = ask('chapterYjsCommitUpdate')
  // Refused before its handler runs. Were it let through, it would wait on held, which finish()
  // releases only afterwards, and the test would hang.
  expect(await ask('projectGet')).toBe('UNAUTHENTICATED: UNAUTHENTICATED')
  finish()
  // The read did get its result, but the check after the handler withholds it. Both commits pass
  // that check because their channel saves and beginChange alone leaves the generation as it was.
  expect(await Promise.all([commit, read, late])).toEqual([
    'committed',
    'UNAUTHENTICATED: UNAUTHENTICATED',
    'committed',
  ])
  accountRuntime.replace('mei')
  accountRuntime.finishChange()
})

test('an answer for an account that has left is withheld, unless the request itself changed the account', async () => {
  switchTo('lin')
  const leave = () => {
    accountRuntime.withoutContext(() => switchTo('mei'))
    return { ok: true } as never
  }
  answer('projectGet', z.any(), leave)
  // By now mei is signed in and the channel is allowed again, so it is the changed generation that
  // withholds the result. For authLogOut the rule's changesIdentity skips that comparison.
  expect(await ask('projectGet')).toBe('UNAUTHENTICATED: UNAUTHENTICATED')
  switchTo('lin')
  answer('authLogOut', z.any(), leave)
  expect(await ask('authLogOut')).toEqual({ ok: true })
})

test('invalid input names the place', async () => {
  switchTo('lin')
  const schema = z.object({ chapters: z.array(z.object({ title: z.string() })) })
  answer('projectGet', schema as never, () => null)
  const request = { channel: 'projectGet', url: ORIGIN, page }
  const args = [
    { accountGeneration: accountRuntime.generation },
    { chapters: [{ title: '序' }, { title: 7 }] },
  ]
  // Asked without the helper, which would drop the details. The path ['chapters', 1, 'title'] is
  // joined with dots, and index 1 is the second chapter.
  const error = await answerRequest({ ...request, args }, ORIGIN).catch((thrown: Error) => thrown)
  expect(readIpcError((error as Error).message)).toMatchObject({
    code: 'VALIDATION_FAILED',
    details: { issues: [{ path: 'chapters.1.title' }] },
  })
})
