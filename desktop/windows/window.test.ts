/*
 * Opens windows of a test host in a real browser and checks them from both ends: the program's
 * side through the window's listeners, the page's side through functions evaluated in the page. A
 * typical test lets `openPage` build a host and a window, registers its listeners, acts in the
 * page or through the browser's debugging protocol, and compares what either side noted. Effects
 * that cross between the processes arrive late, so they are polled for. Where nothing may happen,
 * a test waits for a fixed time or for a later event before it looks.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import { createSocket } from 'node:dgram'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { HostConnection } from '../../shared/host-connection.ts'
import type { PageRequest } from '../host.ts'
import { inputTools, keepKeys } from '../page/input.ts'
import { driven, html, ORIGIN, SIZE, testHost, testSettings } from './test-host.ts'

/**
 * Has a value only inside the page. Functions given to `page.evaluate` travel there as text and
 * find this global; used in the test process itself, it would be a ReferenceError.
 */
declare const connection: HostConnection

/**
 * The first argument goes to the host, the second to the window request. `wanted` is spread last,
 * so it can replace the path and the size.
 */
async function openPage(...[settings, wanted]: [Parameters<typeof testHost>[0]?, object?]) {
  const host = testHost(settings)
  const window = await host.openWindow({ path: '/', ...SIZE, ...wanted })
  const { browser, page } = await driven(host)
  // Without this wait, a test could evaluate in the document on which the window started, just
  // before the navigation replaces it.
  await page.waitForURL(`${ORIGIN}/**`)
  return { host, window, browser, page }
}

test('requests carry values and bytes both ways, and tell where the page is', async () => {
  const { window, page } = await openPage()
  window.onRequest(async ({ channel, args, url }) => {
    if (channel === 'fail') throw new Error('The chapter is locked')
    return { url, args }
  })
  const answers = await page.evaluate(async () => {
    location.hash = '#chapter/7'
    // A Uint8Array keeps each number modulo 256, so index 37 holds 259 - 256 = 3. The pattern
    // repeats only after 256 bytes, which makes a shifted or swapped piece show up in the
    // comparison.
    const bytes = new Uint8Array(5_000_000).map((_, index) => index * 7)
    // Hard cases for packing: a line separator inside text, an ordinary property called `$bytes`,
    // a view that starts at an offset within its buffer, a Blob, an empty array, and five million
    // bytes.
    const value = {
      text: 'é\u2028',
      $bytes: 0,
      parts: [{ cover: bytes.subarray(1, 4) }, new Blob([bytes]), new Uint8Array(), bytes],
    }
    const back = (await connection.request('echo', [value])) as { url: string; args: [typeof value] }
    const [{ parts, ...rest }] = back.args
    // The comparison of the large arrays happens here in the page, so that only a boolean has to
    // travel back to the test. The first length is undefined because that part is an object around
    // its bytes, and the Blob returns as a plain Uint8Array.
    return {
      url: back.url,
      rest,
      cover: [...(parts[0] as { cover: Uint8Array }).cover],
      isSame: [parts[1], parts[3]].every((part) =>
        (part as Uint8Array).every((byte, index) => byte === bytes[index]),
      ),
      lengths: parts.map((part) => (part as unknown as Uint8Array).length),
      long: ((await connection.request('echo', ['ö'.repeat(100_000)])) as { args: string[] }).args[0]?.length,
      failure: await connection.request('fail', []).catch((error) => [error instanceof Error, error.message]),
      unspeakable: await connection.request('echo', [5n]).catch((error) => error instanceof Error),
    }
  })
  // The address carries the fragment that was set without a new load. The cover is bytes 1 to 3 of
  // the pattern: 7, 14, 21. A BigInt has no JSON form, and asking with one must reject instead of
  // leaving the request open.
  expect(answers).toEqual({
    url: `${ORIGIN}/#chapter/7`,
    rest: { text: 'é\u2028', $bytes: 0 },
    cover: [7, 14, 21],
    isSame: true,
    lengths: [undefined, 5_000_000, 0, 5_000_000],
    long: 100_000,
    failure: [true, 'The chapter is locked'],
    unspeakable: true,
  })
})

test('a file that is gone before it was read fails its request, and no other', async () => {
  const { window, page } = await openPage()
  // Answers with the number of arguments, so the request that follows the failed one, with its
  // single argument, gets 1.
  window.onRequest(async ({ args }) => args.length)
  const notes = join(mkdtempSync(join(tmpdir(), 'files-')), 'notes.txt')
  writeFileSync(notes, 'tide '.repeat(100_000))
  await page.evaluate(() =>
    document.body.append(Object.assign(document.createElement('input'), { type: 'file' })),
  )
  await page.locator('input').setInputFiles(notes)
  // The browser looks at a file only when the page wants to know something of it.
  const chosen = await page.evaluateHandle(() => new Blob([document.querySelector('input')!.files![0]!]))
  // The handle keeps the Blob alive in the page while the file beneath it is deleted here, between
  // choosing and sending.
  rmSync(dirname(notes), { recursive: true })
  // Array elements are awaited in turn, so `next` is sent only after `save` has failed. It shows
  // that the failure did not block the line for later requests.
  const answers = await chosen.evaluate(async (file) => [
    await connection.request('save', [file]).catch(() => 'failed'),
    await connection.request('next', [1]),
  ])
  expect(answers).toEqual(['failed', 1])
})

test('a request may stay open and carry 32 MiB while others pass', async () => {
  // Is turned into text and run as the bridge script, so it may use nothing from around it but its
  // parameter and the page's globals.
  const scenario = async (line: HostConnection) => {
    const done: string[] = []
    const ask = async (name: string, value: unknown) => {
      await line.request(name, [value])
      done.push(name)
    }
    // All fifteen requests start together. The twelve slow ones get no answer until the large one
    // has arrived: if open requests used up a limited number of places, the large one could never
    // come through and the test would hang.
    await Promise.all([
      ...Array.from({ length: 12 }, () => ask('slow', new Uint8Array(100))),
      ask('large', new Uint8Array(32 << 20)),
      ask('small', 1),
      ask('medium', new Uint8Array(1000)),
    ])
    // The names are sent as the argument list itself, so the program receives the order of
    // completion as `args`.
    await line.request('done', done)
  }
  const host = testHost({ bridgeScript: `(${String(scenario)})(hostConnection)` })
  // The script may already be asking when this returns, before `onRequest` below is called. The
  // window holds such requests until it has someone to answer them.
  const window = await host.openWindow({ path: '/', ...SIZE })
  let release = () => {}
  const largeCame = new Promise<void>((resolve) => (release = resolve))
  const order = await new Promise<unknown[]>((resolve) => {
    window.onRequest(async ({ channel, args }) => {
      if (channel === 'done') resolve(args)
      if (channel === 'slow') await largeCame
      // The large request lets the slow ones go as soon as it has arrived, and then still has to
      // carry its 32 MiB back.
      if (channel === 'large') release()
      return args[0]
    })
  })
  // The small and the medium request wait for nothing, so they must take the first two places, at
  // index 0 and 1, ahead of the large one and all that wait for it.
  expect(order.indexOf('small')).toBeLessThan(2)
  expect(order.indexOf('medium')).toBeLessThan(2)
  expect(order).toHaveLength(15)
})

test('pushes keep their order, and no answer overtakes them', async () => {
  const { window, page } = await openPage()
  // Every push is made before the answer is returned. Large payloads stand between tiny ones, so a
  // tiny one that did not wait for its predecessor would change the order of the lengths.
  window.onRequest(async () => {
    for (const size of [1, 5_000_000, 2, 100_000, 3]) window.push('changed', new Uint8Array(size))
    for (const text of ['four', 'five']) window.push('changed', text)
    return 'answer'
  })
  const heard = await page.evaluate(async () => {
    const all: unknown[] = []
    const stop = connection.listen('changed', (payload) => all.push((payload as string | Uint8Array).length))
    all.push(await connection.request('go', []))
    // The second `go` causes the same seven pushes again. They must add nothing to the list after
    // `stop`, which therefore ends with eight entries: seven lengths and one answer.
    stop()
    await connection.request('go', [])
    return all
  })
  expect(heard).toEqual([1, 5_000_000, 2, 100_000, 3, 4, 4, 'answer'])
})

test('only the top frame of the own origin reaches the main process', async () => {
  // The policy permits both the inner frame and requests to the own origin, so the refusals below
  // come from the host and not from the policy.
  const { window, page } = await openPage({
    contentPolicy: "default-src 'none'; connect-src 'self'; frame-src 'self'",
  })
  const heard = vi.fn(async () => 0)
  window.onRequest(heard)
  const found = await page.evaluate(async () => {
    const frame = document.body.appendChild(document.createElement('iframe'))
    frame.src = '/inner'
    await new Promise((resolve) => (frame.onload = resolve))
    // Without `headers` the request carries no key at all; the second call below carries a wrong
    // one. Both must be refused alike.
    const post = (path: string, headers = {}) => fetch(path, { method: 'POST', body: '{}', headers })
    return {
      types: [typeof frame.contentWindow, 'connection' in frame.contentWindow!, 'toHost' in globalThis],
      statuses: [
        (await post('/.host/last/1')).status,
        (await post('/.host/last/1', { 'X-Host-Key': 'guessed' })).status,
        (await fetch('/.host/collect/1')).status,
      ],
    }
  })
  // The inner frame exists but has no `connection`, and the binding `toHost` is not to be seen
  // from the page's own scripts, since it is added to the isolated world alone.
  expect(found).toEqual({ types: ['object', false, false], statuses: [403, 403, 403] })
  expect(heard).not.toHaveBeenCalled()
})

test('requests enter the program outside the context of whoever opened the window', async () => {
  const account = new AsyncLocalStorage<string>()
  const seen: unknown[] = []
  const { page } = await account.run('first account', async () => {
    // `push` returns the new length, which reaches 4 at most in this test. The comparison with 9
    // is thus false, and the window stays open for the reload.
    const opened = await openPage({}, { mayClose: async () => seen.push(account.getStore()) > 9 })
    opened.window.onRequest(async () => seen.push(account.getStore()))
    opened.window.onPageGone(() => seen.push(account.getStore()))
    return opened
  })
  // Messages can reach the window through a binding or as an intercepted request, so both a small
  // and a large one are tried.
  await page.evaluate(() => connection.request('small', []))
  await page.evaluate(() => connection.request('large', [new Uint8Array(20_000)]))
  await page.close({ runBeforeUnload: true })
  // The third entry comes from `mayClose`. Waiting for it lets the close question pass before the
  // reload adds the fourth through `onPageGone`.
  await expect.poll(() => seen).toHaveLength(3)
  await page.reload()
  expect(seen).toEqual([undefined, undefined, undefined, undefined])
})

test('the author is asked before a window closes, and nobody before a page reloads', async () => {
  const answers = [false, true]
  // Says no to the first question and yes to the second; any further one would get no.
  const mayClose = vi.fn(async () => answers.shift() ?? false)
  const { host, window, page } = await openPage({}, { mayClose })
  const allClosed = vi.fn()
  host.onAllWindowsClosed(allClosed)
  const gone = vi.fn()
  // The listener is added to the page that is loaded now. The window takes a new `LoadedPage`
  // whenever it leaves one, so neither the second reload nor the close reaches this listener.
  window.onPageGone(gone)

  for (const reload of [() => page.evaluate(() => location.reload()), () => window.reload()]) {
    // The wait has to begin before the reload, or a quick load could be over before anyone
    // listens.
    const loaded = page.waitForEvent('load')
    await reload()
    await loaded
  }
  expect(gone).toHaveBeenCalledTimes(1) // it was told of the first page alone
  expect(mayClose).not.toHaveBeenCalled()

  // With `runBeforeUnload` the call only starts the closing and does not wait for its end, hence
  // the polling for the question.
  await page.close({ runBeforeUnload: true })
  await expect.poll(() => mayClose).toHaveBeenCalledTimes(1)
  // A page that still evaluates shows that its dialog was answered and that the refusal left it
  // running.
  expect(await page.evaluate(() => 1 + 1)).toBe(2)
  expect(host.windows).toEqual([window])

  await page.close({ runBeforeUnload: true })
  await expect.poll(() => allClosed).toHaveBeenCalledTimes(1)
  expect(host.windows).toEqual([])
  expect(gone).toHaveBeenCalledTimes(1)
})

test('whatever leads outside is reported, and the page stays where it is', async () => {
  const page = html(`
    <a id="plain" href="https://help.example/plain">Help</a>
    <a id="new" target="_blank" href="https://help.example/new">Help</a>
    <a id="mail" href="mailto:us@help.example">Write</a>
    <a id="own" target="_blank" href="/other">Other</a>`)
  const opened = await openPage({ source: { page: async () => page, media: async () => ({ status: 404 }) } })
  const outside: string[] = []
  opened.window.onOutsideLink((url) => outside.push(url))
  // `own` opens a new window too, but within the program's origin, and `leadOutside` reports no
  // address of that origin.
  for (const id of ['plain', 'new', 'mail', 'own']) await opened.page.locator(`#${id}`).click()
  await opened.page.locator('#plain').click({ modifiers: ['ControlOrMeta'] })
  expect(await opened.page.evaluate(() => window.open('https://help.example/opened') === null)).toBe(true)
  await opened.page.evaluate(() => void (location.href = 'https://help.example/moved'))
  // Seven actions give six reports: four clicks without the one on `own`, the click with the
  // modifier, `window.open` and the change of `location`.
  await expect.poll(() => outside).toHaveLength(6)
  // The browser's own menu opens windows, too.
  const browser = await opened.browser.newBrowserCDPSession()
  await browser.send('Target.createTarget', { url: 'https://help.example/searched' })
  await expect.poll(() => outside).toHaveLength(7)
  expect(outside.map((url) => url.replace('https://help.example/', ''))).toEqual([
    'plain',
    'new',
    'mailto:us@help.example',
    'plain',
    'opened',
    'moved',
    'searched',
  ])
  expect(opened.page.url()).toBe(`${ORIGIN}/`)
  // None of the attempts, the refused windows included, may leave a second window in the host's
  // list.
  expect(opened.host.windows).toHaveLength(1)
})

// A `beforeunload` dialog that belongs to a navigation is accepted without a question. If the
// refused navigation still counted as under way, the next close would be taken for part of it, and
// the page would go with `mayClose` never called.
test('a refused navigation does not open the way past the close question', async () => {
  const mayClose = vi.fn(async () => false)
  const { window, page } = await openPage({}, { mayClose })
  const outside = vi.fn()
  window.onOutsideLink(outside)
  await page.evaluate(() => void (location.href = 'https://help.example/'))
  await expect.poll(() => outside).toHaveBeenCalled()
  await page.waitForTimeout(100)
  await page.close({ runBeforeUnload: true })
  await expect.poll(() => mayClose).toHaveBeenCalledTimes(1)
})

test('the program keeps its shortcuts, the page its keys, and the browser gets neither', async () => {
  const { window, page } = await openPage({}, { shortcuts: ['Mod+0', 'Mod+Shift+Equal', 'F1'] })
  const chords: string[] = []
  window.onShortcut((chord) => chords.push(chord))
  await page.evaluate(() => {
    const keys: string[] = []
    Object.assign(globalThis, { keys })
    // Notes whether an earlier listener had already prevented the key's default action.
    addEventListener('keydown', (event) => keys.push(`${event.key} ${event.defaultPrevented}`))
  })
  for (const key of ['ControlOrMeta+0', 'ControlOrMeta+Shift+Equal', 'F1', 'ControlOrMeta+t', 'a']) {
    await page.keyboard.press(key)
  }
  expect(chords).toEqual(['Mod+0', 'Mod+Shift+Equal', 'F1'])
  const keys = await page.evaluate(() => (globalThis as unknown as { keys: string[] }).keys)
  // The three shortcuts do not appear, as they were taken before the page's listener. Modifier
  // keys send a keydown of their own and are filtered out, which leaves the two keys that belong
  // to the page.
  expect(keys.filter((key) => !/^(Control|Meta|Shift)/.test(key))).toEqual(['t false', 'a false'])
})

test('on macOS the keys that move the caret do so, and lead to no other page elsewhere', async () => {
  const text = html('<textarea></textarea>')
  const { page } = await openPage({
    source: { page: async () => text, media: async () => ({ status: 404 }) },
  })
  // Claims macOS whatever the platform, so the rule for the caret keys is tested everywhere.
  const settings = JSON.stringify({ origin: ORIGIN, shortcuts: [], isMac: true })
  // The functions are sent as text and called in the page. The timeout reads `defaultPrevented`
  // after every listener has had the event, whatever their order.
  await page.evaluate(`(${String(keepKeys)})(${settings}, () => {}, (${String(inputTools)})())
    addEventListener('keydown', (event) => setTimeout(() => (window.isRefused = event.defaultPrevented)))`)
  await page.keyboard.press('Meta+ArrowLeft')
  await expect.poll(() => page.evaluate('isRefused')).toBe(true)
  // With the caret in a text field the same chord has a use of its own and must go through.
  await page.locator('textarea').focus()
  await page.keyboard.press('Meta+ArrowLeft')
  await expect.poll(() => page.evaluate('isRefused')).toBe(false)
})

test('a window that fills a small screen stays as large as the screen', async () => {
  // No usual screen is 5000 pixels high, so even the maximized window stays below its smallest
  // size. Growing it would end the maximized state.
  const { page } = await openPage({}, { smallest: { width: 600, height: 5000 } })
  const session = await page.context().newCDPSession(page)
  const { windowId } = await session.send('Browser.getWindowForTarget')
  await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'maximized' } })
  // There is no event for a window that is left alone, so the test gives an unwanted resize time
  // to happen.
  await page.waitForTimeout(500)
  const { bounds } = await session.send('Browser.getWindowForTarget')
  expect(bounds.windowState).toBe('maximized')
})

test('a window has the size that was asked for, and no page makes it too small', async () => {
  const { page } = await openPage()
  const size = () => page.evaluate(() => [outerWidth, outerHeight])
  expect(await size()).toEqual([1200, 800])
  await page.evaluate(() => resizeTo(300, 500))
  // Only the width is below the smallest size: 300 is raised to 600, while the height of 500
  // stays.
  await expect.poll(size).toEqual([600, 500])
})

test('two fingers enlarge nothing', async () => {
  const { page } = await openPage()
  const session = await page.context().newCDPSession(page)
  await session.send('Input.synthesizePinchGesture', { x: 300, y: 300, scaleFactor: 2 })
  expect(await page.evaluate(() => visualViewport?.scale)).toBe(1)
})

test('zoom changes the layout and outlives a reload', async () => {
  const { window, page } = await openPage()
  const width = await page.evaluate(() => innerWidth)
  await window.zoom(1.25)
  await window.reload()
  // A larger zoom leaves fewer CSS pixels: a width of 1200 would become 1200 / 1.25 = 960.
  await expect.poll(() => page.evaluate(() => innerWidth)).toBe(Math.round(width / 1.25))
  await window.zoom(1)
  await expect.poll(() => page.evaluate(() => innerWidth)).toBe(width)
  expect(window.zoomFactor).toBe(1)
})

test('no script reaches another machine through a call between browsers', async () => {
  const socket = createSocket('udp4')
  onTestFinished(() => void socket.close())
  const heard = vi.fn()
  socket.on('message', heard)
  // Port 0 lets the system choose a free port, which is read from the socket further down.
  await new Promise<void>((resolve) => socket.bind(0, '127.0.0.1', resolve))
  // A profile from before is no way around it.
  const { dataFolder } = testSettings()
  mkdirSync(join(dataFolder, 'Default'), { recursive: true })
  // Stands in the profile before the browser first starts, so the host meets existing preferences
  // instead of an empty folder.
  writeFileSync(join(dataFolder, 'Default', 'Preferences'), '{"webrtc":{}}')
  const { page } = await openPage({ dataFolder })
  await page.evaluate(async (port) => {
    const call = new RTCPeerConnection({ iceServers: [{ urls: `stun:127.0.0.1:${port}` }] })
    // Without a channel or a track the call would have nothing to connect and would not look for
    // addresses, and the silence would prove nothing.
    call.createDataChannel('out')
    await call.setLocalDescription()
    // Silence cannot be polled for, so the lookup gets a second in which its packet could arrive.
    await new Promise((resolve) => setTimeout(resolve, 1000))
  }, socket.address().port)
  expect(heard).not.toHaveBeenCalled()
})

test('permissions are decided beforehand', async () => {
  const { page } = await openPage({ permissions: ['microphone', 'clipboard-write'] })
  const states = await page.evaluate(() =>
    Promise.all(
      ['microphone', 'clipboard-write', 'geolocation', 'notifications'].map(
        async (name) => (await navigator.permissions.query({ name: name as PermissionName })).state,
      ),
    ),
  )
  // What is not listed must be `denied`, not `prompt`: the page never gets to ask the user.
  expect(states).toEqual(['granted', 'granted', 'denied', 'denied'])
})

test('page files, media and their methods come from the program alone', async () => {
  const asked: string[] = []
  const { page } = await openPage({
    contentPolicy: "default-src 'none'; connect-src 'self'; img-src test-media:",
    source: {
      async page(path, method) {
        asked.push(`${method} ${path}`)
        return method === 'GET' ? html('page') : { status: 405 }
      },
      async media(url) {
        // Writes the width from the query into the image, so a natural width of 16 shows that the
        // whole address reached the program.
        const image = `<svg xmlns="http://www.w3.org/2000/svg" width="${url.searchParams.get('width')}" height="9"/>`
        return { status: 200, headers: { 'Content-Type': 'image/svg+xml' }, body: Buffer.from(image) }
      },
    },
  })
  const found = await page.evaluate(async () => {
    const image = new Image()
    image.src = 'test-media://covers/7?width=16'
    await image.decode()
    const posted = await fetch('/a%2Fb', { method: 'POST' })
    return [image.naturalWidth, posted.status, (await fetch('/')).headers.get('X-Content-Type-Options')]
  })
  expect(found).toEqual([16, 405, 'nosniff'])
  // The first entry is the window's own load. `%2F` arrives undecoded; decoded, it would name a
  // different path.
  expect(asked).toEqual(['GET /', 'POST /a%2Fb', 'GET /'])
})

test('a page may ask before the program has said who answers', async () => {
  // The bridge script runs in each new document, so both the first page and the next one ask
  // before `onRequest` is called.
  const { window, page } = await openPage({ bridgeScript: 'hostConnection.request("early", [1])' })
  await page.evaluate(() => void (location.href = '/next#part'))
  await page.waitForURL('**/next#part')
  const asked: PageRequest[] = []
  window.onRequest(async (request) => void asked.push(request))
  await expect.poll(() => asked).toHaveLength(2)
  // Each request keeps the address at which it was asked, although the window had moved on before
  // anybody answered the first one.
  expect(asked).toEqual(
    ['/', '/next#part'].map((path) => ({ channel: 'early', args: [1], url: ORIGIN + path })),
  )
})
