import type { Redactor } from './redact.ts'

interface Texts {
  request?: object
  answer: Uint8Array[]
  bytes: number
}

/**
 * What went over the line, as it was: it is made readable when it is written down, and not while somebody waits for the
 * answer. The oldest makes room for the latest.
 */
export class KeptTexts {
  readonly #maxBytes: number
  readonly #texts = new Map<string, Texts>()
  #bytes = 0
  /** Something had no room. */
  isCut = false

  constructor(maxBytes: number) {
    this.#maxBytes = maxBytes
  }

  keepRequest(id: string, request: object, bytes: number): void {
    // An answer says why a request has failed, and must find room beside it.
    if (bytes > this.#maxBytes / 2) this.isCut = true
    else this.#add(id, bytes, (texts) => (texts.request = request))
  }

  keepPiece(id: string, piece: Uint8Array): void {
    this.#add(id, piece.length, ({ answer }) => answer.push(piece))
  }

  forget(id: string): void {
    this.#bytes -= this.#texts.get(id)?.bytes ?? 0
    this.#texts.delete(id)
  }

  clear(): void {
    this.#texts.clear()
    this.#bytes = 0
  }

  async read(id: string, redactor: Redactor): Promise<{ requestBody?: string; responseText?: string }> {
    const { request, answer } = this.#texts.get(id) ?? { answer: [] }
    return {
      ...(request && { requestBody: JSON.stringify(redactor.values([request])[0]) }),
      ...(answer.length > 0 && { responseText: await redactor.answer(Buffer.concat(answer).toString()) }),
    }
  }

  #add(id: string, bytes: number, keep: (texts: Texts) => unknown): void {
    for (const other of this.#texts.keys()) {
      if (this.#bytes + bytes <= this.#maxBytes) break
      this.isCut = true
      if (other !== id) this.forget(other)
    }
    if (this.#bytes + bytes > this.#maxBytes) return
    const texts = this.#texts.get(id) ?? { answer: [], bytes: 0 }
    this.#texts.set(id, texts)
    keep(texts)
    texts.bytes += bytes
    this.#bytes += bytes
  }
}
