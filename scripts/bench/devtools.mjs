import { EventEmitter, once } from 'node:events'
import { WebSocket } from 'undici'

/**
 * The DevTools of a window without a test driver: that one is told of every request, which costs the page more than to
 * send it. `events` has what the browser tells by itself.
 */
export async function openDevtools(port) {
  const windows = await (await fetch(`http://127.0.0.1:${port}/json`)).json()
  const socket = new WebSocket(windows.find(({ type }) => type === 'page').webSocketDebuggerUrl)
  const events = new EventEmitter()
  const calls = []
  socket.addEventListener('message', ({ data }) => {
    const { id, result, error, method, params } = JSON.parse(data)
    if (id === undefined) events.emit(method, params)
    else if (error) calls[id].reject(new Error(error.message))
    else calls[id].resolve(result)
  })
  await once(socket, 'open')

  const send = (method, params = {}) =>
    new Promise((resolve, reject) => {
      socket.send(JSON.stringify({ id: calls.length, method, params }))
      calls.push({ resolve, reject })
    })
  /** What an expression is worth in the page, once it has come. */
  const evaluate = async (expression) => {
    const how = { awaitPromise: true, returnByValue: true }
    const { result, exceptionDetails } = await send('Runtime.evaluate', { expression, ...how })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }
  return { events, send, evaluate, close: () => socket.close() }
}
