/*
 * Puts a scripted model behind a local HTTP server. A request passes the check of its address,
 * then of its key, and only then is its body read and given to the model, whose answer is sent
 * back. The list of requests is the model's own, so it grows while the server runs.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { readText, sendAnswer } from '../http.ts'
import type { ModelScript } from './script.ts'
import { type AskedRequest, createScriptedModel, refuse } from './scripted-model.ts'

export interface ModelServer {
  /** What an author enters as the address of the provider. */
  url: string
  requests: readonly AskedRequest[]
  close(): Promise<void>
}

/** A model that says what a script tells it, behind the addresses of real ones, and as strict as they are. */
export async function startModelServer(script: ModelScript, port = 0): Promise<ModelServer> {
  const model = createScriptedModel(script)

  async function respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const arrivedAt = performance.now()
    // `/v1/chat/completions` gives `chat/completions`; without a match `path` is undefined.
    const [, path] = /^\/v1\/(.*)/.exec(request.url ?? '') ?? []
    const key = request.headers.authorization?.replace('Bearer ', '')
    if (path === undefined) return sendAnswer(response, refuse(404, `Unknown address ${request.url}`))
    if (!key && path !== 'models') return sendAnswer(response, refuse(401, 'You did not provide an API key.'))
    return sendAnswer(response, model.ask(path, await readText(request), key ?? '', arrivedAt))
  }

  const server = createServer((request, response) => {
    // Catches what the script throws, such as a missing result.
    respond(request, response).catch((error: unknown) => sendAnswer(response, refuse(500, String(error))))
  })
  // Port 0 lets the system choose a free one, so the address can be read only after this.
  await new Promise<void>((ready) => server.listen(port, '127.0.0.1', ready))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    requests: model.requests,
    close() {
      // `close` waits for open connections, and an answer with `staysOpen` would hold it up, so
      // they are ended first.
      server.closeAllConnections()
      return new Promise((done) => server.close(() => done()))
    },
  }
}
