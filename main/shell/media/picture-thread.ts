import { createRequire } from 'node:module'
import type { MessagePort, Worker } from 'node:worker_threads'
import type { JpegOptions, Metadata, ResizeOptions, SharpOptions, WebpOptions } from 'sharp'
import { workerSupervisor } from '../../runtime/index.ts'
import { PICTURE_THREAD_IDLE_MS } from './limits.ts'

type PictureFacts = Pick<Metadata, 'format' | 'width' | 'height' | 'pages'>

/** How a picture is turned upright, made smaller and written. */
export type Rendering = {
  decode: SharpOptions
  resize: ResizeOptions
} & ({ webp: WebpOptions } | { jpeg: JpegOptions })

export interface RenderedPicture {
  bytes: Uint8Array
  width: number
  height: number
}

/** What a picture says of itself, without decoding it. Rejects for whatever is no PNG, JPEG or WebP. */
export function readPictureFacts(bytes: Uint8Array): Promise<PictureFacts> {
  return ask({ bytes }) as Promise<PictureFacts>
}

export function renderPicture(bytes: Uint8Array, rendering: Rendering): Promise<RenderedPicture> {
  return ask({ bytes, rendering }) as Promise<RenderedPicture>
}

interface Task {
  bytes: Uint8Array
  rendering?: Rendering
}
type Answer = { id: number; result: unknown } | { id: number; refusal: string }

/**
 * The thread's whole program. It gets there as text, so it may use nothing but its arguments. Only the three
 * formats can be decoded, whatever a file calls itself.
 */
function serve(sharp: typeof import('sharp').default, port: MessagePort): void {
  sharp.block({ operation: ['VipsForeignLoad'] })
  sharp.unblock({ operation: ['Jpeg', 'Png', 'Webp'].map((format) => `VipsForeignLoad${format}`) })
  // Every picture is decoded once, so remembered ones would only hold memory.
  sharp.cache(false)

  const answer = async ({ bytes, rendering }: Task): Promise<unknown> => {
    if (!rendering) {
      const { format, width, height, pages } = await sharp(bytes, { limitInputPixels: false }).metadata()
      return { format, width, height, pages }
    }
    const drawn = sharp(bytes, rendering.decode).autoOrient().resize(rendering.resize)
    const written =
      'webp' in rendering
        ? drawn.webp(rendering.webp)
        : drawn.flatten({ background: 'white' }).jpeg(rendering.jpeg)
    const { data, info } = await written.toBuffer({ resolveWithObject: true })
    return { bytes: data, width: info.width, height: info.height }
  }
  port.on('message', ({ id, ...task }: Task & { id: number }) => {
    answer(task).then(
      (result) => port.postMessage({ id, result }),
      (error: Error) => port.postMessage({ id, refusal: error.message }),
    )
  })
}

interface PictureThread {
  worker: Worker
  open: Map<number, { resolve: (result: unknown) => void; reject: (error: Error) => void }>
}

let thread: PictureThread | undefined
let idle: NodeJS.Timeout | undefined
let lastId = 0

/**
 * The image library takes longer to load than the main loop may stand still, so it lives in a thread of its
 * own, which begins with the first picture and ends when there has been none for a while.
 */
function ask(task: Task): Promise<unknown> {
  return new Promise((resolve, reject) => {
    clearTimeout(idle)
    thread ??= startThread()
    const id = ++lastId
    thread.open.set(id, { resolve, reject })
    thread.worker.postMessage({ id, ...task })
  })
}

function startThread(): PictureThread {
  const spawned = workerSupervisor.spawn({
    name: 'pictures',
    category: 'internal',
    activeWorkKind: null,
    entry: {
      inlineSource: `const { parentPort, workerData } = require('node:worker_threads');
        (${String(serve)})(require(workerData.library), parentPort)`,
    },
    job: { library: createRequire(import.meta.url).resolve('sharp') },
  })
  if (!spawned) throw new Error('Pictures are not read while the program is ending.')
  const { worker, handle } = spawned
  const started: PictureThread = { worker, open: new Map() }
  const end = () => {
    thread = undefined
    handle.abort()
  }
  worker.unref()
  worker.on('message', (answer: Answer) => {
    const asked = started.open.get(answer.id)
    started.open.delete(answer.id)
    if ('refusal' in answer) asked?.reject(new Error(answer.refusal))
    else asked?.resolve(answer.result)
    if (started.open.size === 0) idle = setTimeout(end, PICTURE_THREAD_IDLE_MS).unref()
  })
  let reason = new Error('The picture was not read to its end.')
  worker.on('error', (error: Error) => (reason = error))
  worker.on('exit', () => {
    handle.settle()
    if (thread === started) thread = undefined
    for (const { reject } of started.open.values()) reject(reason)
  })
  return started
}
