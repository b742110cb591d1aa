/*
 * Claims the folder as its only instance, or says that it handed over and exits before any host is
 * made. The first instance then opens one headless window, unless `--no-window` is given, and
 * prints each step as a JSON line of event and fact.
 */
import { becomeOnlyInstance, createDesktopHost } from './index.ts'

// A program as small as one can be over the host: tests start it, kill it, and read what it says.
const [folder = '', ...rest] = process.argv.slice(2)
const say = (event: string, fact: unknown = null) => console.log(JSON.stringify([event, fact]))

/**
 * `args` belong to the later start, `rest` to this one: its own `--ending` makes it answer false.
 */
const takeLaterStart = (args: string[]) => {
  say('later start', args)
  return !rest.includes('--ending')
}
if (!(await becomeOnlyInstance(folder, rest, takeLaterStart))) {
  say('handed over')
  process.exit()
}
say('first', process.pid)
if (!rest.includes('--no-window')) {
  const host = createDesktopHost({
    name: 'Test program',
    origin: 'https://test.invalid',
    mediaScheme: 'test-media',
    source: {
      page: async () => ({
        status: 200,
        headers: { 'Content-Type': 'text/html' },
        body: Buffer.from('<h1>Hello'),
      }),
      media: async () => ({ status: 404 }),
    },
    bridgeScript: '',
    dataFolder: `${folder}/browser`,
    secretsFolder: `${folder}/secrets`,
    headless: true,
    background: { light: 'white', dark: 'black' },
    contentPolicy: "default-src 'none'",
  })
  host.onSystemEnd(() => {
    say('system end')
    void host.close().then(() => process.exit())
  })
  const window = await host.openWindow({
    path: '/',
    size: { width: 800, height: 600 },
    smallest: { width: 400, height: 300 },
  })
  await window.painted
  say('painted', rest)
  if (rest.includes('--relaunch')) host.relaunch([folder, '--anew'])
}
// Keeps the process alive even without a window, until it exits or is killed.
setInterval(() => {}, 1000)
