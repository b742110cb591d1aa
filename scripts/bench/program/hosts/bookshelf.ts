/*
 * Draws the built page in a headless host window, prints a line once it has painted, and closes.
 * The data folder and the build folder come from the command line; pages and bridge script are
 * both read from the build.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { createDesktopHost } from '../../../../desktop/index.ts'
import { createPageFiles } from '../../../../main/shell/windows/page-files.ts'

// The desktop host alone, showing the application's own page: it answers just what the page needs to draw.
const [dataFolder = '', built = ''] = process.argv.slice(2)
const host = createDesktopHost({
  name: 'Bench',
  origin: 'https://larkspindle.invalid',
  mediaScheme: 'quillvane-media',
  source: { page: createPageFiles(join(built, 'pages')), media: async () => ({ status: 404 }) },
  bridgeScript: readFileSync(join(built, 'bridge', 'bridge.js'), 'utf8'),
  dataFolder,
  secretsFolder: `${dataFolder}-secrets`,
  headless: true,
  background: { light: '#EBEDE9', dark: '#101516' },
  contentPolicy:
    "default-src 'none'; script-src 'self'; style-src 'self' 'unsafe-inline'; font-src 'self'; connect-src 'self'",
})
const window = await host.openWindow({
  path: '/',
  size: { width: 1440, height: 860 },
  smallest: { width: 1140, height: 720 },
})
// The one named channel gets an account state with no user in it, and every other request gets
// null.
window.onRequest(async ({ channel }) =>
  channel === 'authAccountRendererReady' ? { requestId: null, userId: null, generation: 0 } : null,
)
await window.painted
console.log('painted')
await host.close()
