import { randomUUID } from 'node:crypto'
import { assistantImageIdOf } from '../../../shared/media/index.ts'
import { MAX_REQUEST_BODY_BYTES, MAX_REQUEST_PICTURE_BYTES, MAX_REQUEST_PICTURES } from '../limits.ts'
import { fieldsOf } from './long-body.ts'

type Visit = (url: string) => string
type Part = Record<string, unknown>

/** Where the three interfaces put the address of a picture. */
const PICTURE_PARTS: Record<string, (part: Part, visit: Visit) => Part> = {
  image_url: (part, visit) => withAddress(part, 'image_url', 'url', visit),
  input_image: (part, visit) =>
    typeof part.image_url === 'string' ? { ...part, image_url: visit(part.image_url) } : part,
  image: (part, visit) => withAddress(part, 'source', 'value', visit),
}

function withAddress(part: Part, holder: string, member: string, visit: Visit): Part {
  const inner = part[holder] as Part | undefined
  const url = inner?.[member]
  return typeof url === 'string' ? { ...part, [holder]: { ...inner, [member]: visit(url) } } : part
}

/** A copy in which the address of every picture is what `visit` made of it. Only people and models send pictures. */
export function mapImageContent<Message extends { role?: string; content?: unknown }>(
  messages: readonly Message[],
  visit: Visit,
): Message[] {
  return messages.map((message) => {
    const { role, content } = message
    if ((role !== 'user' && role !== 'assistant') || !Array.isArray(content)) return message
    const parts = (content as Part[]).map((part) => PICTURE_PARTS[String(part.type)]?.(part, visit) ?? part)
    return parts.some((part, index) => part !== content[index]) ? { ...message, content: parts } : message
  })
}

/** Says that there was a picture where its file is damaged or gone: one of them must not end its conversation for good. */
function tellOfLostPictures(messages: readonly Part[], lost: ReadonlySet<string>): Part[] {
  const inWords = (part: Part): Part => {
    let url = ''
    PICTURE_PARTS[String(part.type)]?.(part, (address) => (url = address))
    const type = part.type === 'input_image' ? 'input_text' : 'text'
    return lost.has(url) ? { type, text: '[A picture that can no longer be read]' } : part
  }
  return messages.map((message) => {
    const { content } = message
    return Array.isArray(content) ? { ...message, content: (content as Part[]).map(inWords) } : message
  })
}

/**
 * Puts the pictures themselves in the place of their addresses, with each attempt anew: a request that is kept or
 * compiled again holds addresses only.
 */
export function withProviderImageInput(
  send: typeof fetch,
  supportVisual: boolean,
  read: (id: string) => Promise<Uint8Array>,
): typeof fetch {
  return async (input, init) => {
    const body = fieldsOf(init?.body)
    const member = Array.isArray(body.messages) ? 'messages' : 'input'
    const messages = body[member]
    if (!Array.isArray(messages)) return send(input, init)

    const places = new Map<string, number>()
    let seen = 0
    mapImageContent(messages, (url) => {
      if (!supportVisual) throw new Error('IMAGE_MODEL_REQUIRED')
      if (!assistantImageIdOf(url)) throw new Error('IMAGE_REFERENCE_INVALID')
      if (++seen > MAX_REQUEST_PICTURES) throw tooLarge()
      places.set(url, (places.get(url) ?? 0) + 1)
      return url
    })
    if (!places.size) return send(input, init)

    const inlined = new Map<string, Buffer>()
    const lost = new Set<string>()
    let total = 0
    for (const [url, count] of places) {
      init?.signal?.throwIfAborted()
      const bytes = await read(assistantImageIdOf(url)!).catch((error: Error) => {
        if (error.message !== 'IMAGE_REFERENCE_INVALID') throw error
        return undefined
      })
      if (!bytes) {
        lost.add(url)
        continue
      }
      total += bytes.length * count
      if (total > MAX_REQUEST_PICTURE_BYTES) throw tooLarge()
      inlined.set(
        url,
        Buffer.from(`data:image/jpeg;base64,${Buffer.from(bytes).toString('base64')}`, 'latin1'),
      )
    }
    // Joined as bytes: twenty megabytes of text would hold up everything else.
    const mark = randomUUID()
    const shown = lost.size ? tellOfLostPictures(messages, lost) : messages
    const marked = mapImageContent(shown, (url) => `${mark}${url}${mark}`)
    const pieces = JSON.stringify({ ...body, [member]: marked }).split(mark)
    const whole = Buffer.concat(
      pieces.map((piece, index) => (index % 2 ? inlined.get(piece)! : Buffer.from(piece))),
    )
    if (whole.length > MAX_REQUEST_BODY_BYTES) throw tooLarge()
    const headers = new Headers(init?.headers)
    headers.delete('content-length')
    return send(input, { ...init, headers, body: whole })
  }
}

const tooLarge = () => new Error('IMAGE_CONTEXT_TOO_LARGE')
