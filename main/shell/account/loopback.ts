import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Language } from '../../../shared/text/index.ts'
import { TEXTS } from '../../texts/index.ts'

export interface Loopback {
  /** Where the browser brings its answer. */
  redirectUri: string
  close(): void
}

/**
 * Waits on this computer for the browser's answer, where the system opens no links of ours. `take` says whether the
 * answer was meant for the flow that waits; any other visitor learns nothing.
 */
export async function listenOnLoopback(
  take: (query: URLSearchParams) => boolean,
  language: Language,
): Promise<Loopback> {
  const server = createServer((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://127.0.0.1')
    const isTaken = request.method === 'GET' && pathname === '/callback' && take(searchParams)
    response.writeHead(isTaken ? 200 : 404, HEADERS).end(isTaken ? answeredPage(language) : '')
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(0, '127.0.0.1', resolve)
  })
  const { port } = server.address() as AddressInfo
  return { redirectUri: `http://127.0.0.1:${port}/callback`, close: () => server.close() }
}

const HEADERS = {
  'content-type': 'text/html; charset=utf-8',
  'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'",
  // The address holds the code.
  'referrer-policy': 'no-referrer',
  'cache-control': 'no-store',
  // A browser that keeps the line open would keep the server as well.
  connection: 'close',
}

const answeredPage = (language: Language) => `<!doctype html>
<html lang="${language}">
  <meta charset="utf-8" />
  <meta name="viewport" content="width=device-width" />
  <title>Larkspindle</title>
  <style>
    :root { color-scheme: light dark; font: 16px/1.5 system-ui; }
    body { display: grid; place-items: center; min-height: 90vh; margin: 0 24px; text-align: center; }
  </style>
  <p>${TEXTS[language].signedIn}</p>
</html>
`
