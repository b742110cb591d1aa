/*
 * Follows the zoom factor from key presses through the database into windows opened later and into
 * a second start.
 */
import { expect, test } from 'vitest'
import { createMemoryHost } from '../../../desktop/index.ts'
import { createEmptyAccountDatabase } from '../../runtime/index.ts'
import { AppWindows } from './app-windows.ts'
import { keepZoom, readZoom } from './zoom.ts'

test('windows open as large as their author wanted them last, also after the next start', async () => {
  const db = createEmptyAccountDatabase()
  const start = async () => {
    const host = createMemoryHost()
    const windows = new AppWindows(host, 'https://memory.invalid', Promise.resolve())
    // Opened before startZoom, so the stored factor must also reach a window that is already
    // there.
    await windows.createWindow()
    await windows.startZoom(readZoom(db), (factor) => keepZoom(db, factor))
    return { host, windows }
  }
  const { host, windows } = await start()
  // Two steps up the levels: 1 to 1.1, then 1.25.
  for (const chord of ['Mod+=', 'Mod+=']) host.windows[0]!.press(chord)
  await windows.createWindow()
  expect(host.windows.map(({ zoomFactor }) => zoomFactor)).toEqual([1.25, 1.25])

  const next = await start()
  expect(next.host.windows[0]!.zoomFactor).toBe(1.25)
  // The reset must be stored too, or the third start would open at 1.25.
  next.host.windows[0]!.press('Mod+0')
  expect((await start()).host.windows[0]!.zoomFactor).toBe(1)
})
