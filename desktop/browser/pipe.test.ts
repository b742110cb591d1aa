/*
 * Feeds encoded events into a DevToolsPipe through an in-memory stream, with one listener that
 * throws and a second that records what it hears.
 */
import { PassThrough } from 'node:stream'
import { expect, test, vi } from 'vitest'
import { encode } from './cbor.ts'
import { DevToolsPipe } from './pipe.ts'

test('a listener that fails holds up neither the others nor what comes after', async () => {
  const fromBrowser = new PassThrough()
  const browser = new DevToolsPipe(new PassThrough(), fromBrowser).session()
  const said = vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard: string[] = []
  browser.on('Target.detachedFromTarget', ({ sessionId }) => {
    if (sessionId === 'bad') throw new Error('what an author wrote')
  })
  browser.on('Target.detachedFromTarget', ({ sessionId }) => void heard.push(sessionId))
  const message = (sessionId: string) =>
    encode({ method: 'Target.detachedFromTarget', params: { sessionId } })
  // Both messages arrive in one chunk, so a throw during the first could cost the second.
  fromBrowser.write(Buffer.concat([message('bad'), message('good')]))
  fromBrowser.write(message('late'))
  await expect.poll(() => heard).toEqual(['bad', 'good', 'late'])
  expect(said).toHaveBeenCalledOnce()
  // Only the place of the failure may be logged, since an error's text can quote an author.
  expect(String(said.mock.calls[0])).not.toContain('author')
})
