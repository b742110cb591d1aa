/*
 * Checks the profile picture answer against a replaced fetch: which addresses are asked at all,
 * that simultaneous requests share one download, and that a failure is not remembered. Each test
 * sets its response before asking.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { resetAccountCaches } from '../../runtime/index.ts'
import { answerProfilePicture } from './profile-picture.ts'

const HOST = 'pictures.test'
const picture = (type = 'image/png', size = 3) =>
  new Response(new Uint8Array(size), { headers: { 'content-type': type } })
const fetched = vi.spyOn(globalThis, 'fetch')
afterEach(() => {
  // The failure cases below share one address, so a picture kept from one case would answer the
  // next without a fetch.
  resetAccountCaches()
  fetched.mockReset()
})

test('only the one host is asked, and only once for one picture', async () => {
  fetched.mockImplementation(async () => picture())
  for (const address of [
    '',
    'http://pictures.test/a',
    'https://other.test/a',
    'https://me@pictures.test/a',
  ]) {
    expect(await answerProfilePicture(address, HOST)).toEqual({ status: 404 })
  }
  expect(fetched).not.toHaveBeenCalled()
  const address = `https://${HOST}/a`
  // With no host given, the build's setting applies; it is not this host, so nothing is fetched.
  expect(await answerProfilePicture(address)).toEqual({ status: 404 })
  // The second call starts while the first is pending and awaits the same kept promise.
  const both = await Promise.all([answerProfilePicture(address, HOST), answerProfilePicture(address, HOST)])
  expect(both.map(({ status }) => status)).toEqual([200, 200])
  expect(fetched).toHaveBeenCalledOnce()
})

test.each([
  ['a page', () => picture('text/html')],
  ['a picture without end', () => picture('image/png', 3 * 1024 * 1024)],
  ['a failure', () => new Response(null, { status: 500 })],
])('%s is no picture, and is asked for again later', async (_what, answer) => {
  const address = `https://${HOST}/b`
  fetched.mockImplementation(async () => answer())
  expect(await answerProfilePicture(address, HOST)).toEqual({ status: 404 })
  fetched.mockImplementation(async () => picture())
  expect((await answerProfilePicture(address, HOST)).status).toBe(200)
})
