import { SerialQueue } from '../../../runtime/index.ts'

/** Lets editors of one chapter connect one after the other, whatever becomes of each. */
export class ChapterConnectQueue {
  readonly #chapters = new Map<string, { queue: SerialQueue; waiting: number }>()

  async run<T>(chapterId: string, task: () => Promise<T>): Promise<T> {
    const chapter = this.#chapters.get(chapterId) ?? { queue: new SerialQueue(), waiting: 0 }
    this.#chapters.set(chapterId, chapter)
    chapter.waiting += 1
    try {
      return await chapter.queue.run(task)
    } finally {
      chapter.waiting -= 1
      if (chapter.waiting === 0) this.#chapters.delete(chapterId)
    }
  }
}
