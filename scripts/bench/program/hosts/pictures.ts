/*
 * Writes a shelf of generated covers with thumbnails to disk, then lets a page in a headless host
 * draw them through two kinds of address and prints the times. The drawing function travels to the
 * page as source text, and its figures come back as a request path, which settles the promise
 * awaited at the end. Profile and account are chosen first, because the covers folder is derived
 * from them.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import sharp from 'sharp'
import { createDesktopHost } from '../../../../desktop/index.ts'
import {
  accountRuntime,
  configureDataProfile,
  selectAccountDataPaths,
} from '../../../../main/runtime/index.ts'
import {
  deriveThumbnailPath,
  scheduleThumbnailForOriginal,
} from '../../../../main/shell/media/covers/thumbnails.ts'
import { answerMediaRequest } from '../../../../main/shell/media/media-scheme.ts'
import { MEDIA_SCHEME, mediaUrl, thumbnailUrl } from '../../../../shared/media/index.ts'

const COUNT = 100
const ROUNDS = 15

const [folder = ''] = process.argv.slice(2)
configureDataProfile(false, join(folder, 'profile'))
accountRuntime.select('bench')
const covers = join(selectAccountDataPaths('bench').projectsPath, 'novel', 'assets', 'covers')
await mkdir(covers, { recursive: true })
const names = Array.from({ length: COUNT }, (_, index) => `cover-${index}.jpg`)
for (const name of names) {
  const noise = { type: 'gaussian' as const, mean: 128, sigma: 20 }
  const picture = sharp({ create: { width: 600, height: 900, channels: 3, background: 'navy', noise } })
  await writeFile(join(covers, name), await picture.blur(2).jpeg().toBuffer())
  // The bare shelf reads these thumbnails from disk and has no way of making them.
  await scheduleThumbnailForOriginal(join(covers, name))
}

/** In the page: draws both shelves in turns, each time under addresses that no cache can know. */
async function drawInTurns(shelves: Record<string, string[]>, rounds: number) {
  const times = Object.fromEntries(Object.keys(shelves).map((name) => [name, [] as number[]]))
  // A frame callback runs before its frame is painted, so the timeout inside it puts the end of
  // the measurement after that.
  const drawn = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  for (let round = 0; round <= rounds; round++) {
    for (const [name, urls] of Object.entries(shelves)) {
      const startedAt = performance.now()
      // The suffix starts with `&`, so each address must already hold a `?`; the bare ones end in
      // one for this reason.
      const images = urls.map((url) => Object.assign(new Image(128), { src: `${url}&round=${round}` }))
      document.body.replaceChildren(...images)
      await Promise.all(images.map((image) => image.decode()))
      await drawn()
      // Round 0 only warms up: with 15 rounds the loop runs 16 times and keeps 15 figures a shelf.
      if (round > 0) times[name]?.push(performance.now() - startedAt)
    }
  }
  await fetch(`/times/${JSON.stringify(times)}`)
}

const shelves = {
  ours: names.map((name) => thumbnailUrl(mediaUrl('project', 'novel', 'covers', name))),
  bare: names.map((name) => `${mediaUrl('bare', name)}?`),
}
/**
 * Only the function's own text reaches the page, so it can use its arguments and browser globals
 * but nothing else from this module.
 */
const page = `<!doctype html><meta charset="utf-8"><title>Bench</title><body><script>
(${String(drawInTurns)})(${JSON.stringify(shelves)}, ${ROUNDS})</script>`

let tell: (times: string) => void
const measured = new Promise<string>((resolve) => (tell = resolve))
const host = createDesktopHost({
  name: 'Bench',
  origin: 'https://bench.invalid',
  mediaScheme: MEDIA_SCHEME,
  source: {
    page: async (path) => {
      // The browser percent-encodes the quotes of the JSON in the path, hence the decoding.
      if (path.startsWith('/times/')) tell(decodeURIComponent(path.slice('/times/'.length)))
      return { status: 200, headers: { 'Content-Type': 'text/html' }, body: Buffer.from(page) }
    },
    // The query is not part of the pathname, so `/cover-7.jpg` finds the same file in each round.
    media: async (url) =>
      url.host === 'bare'
        ? {
            status: 200,
            headers: { 'Content-Type': 'image/webp' },
            body: await readFile(deriveThumbnailPath(join(covers, url.pathname))),
          }
        : answerMediaRequest(url),
  },
  bridgeScript: '',
  dataFolder: join(folder, 'browser'),
  secretsFolder: join(folder, 'secrets'),
  headless: true,
  background: { light: 'white', dark: 'black' },
  contentPolicy: `default-src 'none'; script-src 'unsafe-inline'; img-src ${MEDIA_SCHEME}:; connect-src 'self'`,
})
await host.openWindow({
  path: '/',
  size: { width: 1200, height: 800 },
  smallest: { width: 600, height: 400 },
})
// The parent process recognises this line by its opening brace.
console.log(await measured)
await host.close()
process.exit(0)
