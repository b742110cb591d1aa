import { createDesktopHost } from '../../../../desktop/index.ts'

// The host alone: it shows the page that it is given, and ends when its browser has painted it.
const [dataFolder = '', page = ''] = process.argv.slice(2)
const host = createDesktopHost({
  name: 'Bench',
  origin: 'https://bench.invalid',
  mediaScheme: 'bench-media',
  source: {
    page: async () => ({ status: 200, headers: { 'Content-Type': 'text/html' }, body: Buffer.from(page) }),
    media: async () => ({ status: 404 }),
  },
  bridgeScript: '',
  dataFolder,
  secretsFolder: `${dataFolder}-secrets`,
  headless: true,
  background: { light: 'white', dark: 'black' },
  contentPolicy: "default-src 'none'; style-src 'unsafe-inline'; connect-src 'self'",
})
const window = await host.openWindow({
  path: '/',
  size: { width: 1200, height: 800 },
  smallest: { width: 600, height: 400 },
})
await window.painted
console.log('painted')
await host.close()
