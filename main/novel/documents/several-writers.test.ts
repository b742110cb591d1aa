/*
 * Runs 60 pseudo-random steps per seed on one chapter with a real database and spool, and after a
 * step checks the live text against the marks expected in it. A window's edit changes its replica
 * first, is then staged and then committed; its mark waits in staged until the commit succeeds and
 * moves it to saved. A failed commit leaves the update staged for a later attempt or a crash.
 * Steps are awaited one by one, so they never change these collections at the same time.
 */
import { randomUUID } from 'node:crypto'
import { expect, onTestFinished, test, vi } from 'vitest'
import { bodyOf, nodesOf, textOfBlock } from '../../../shared/document/index.ts'
import { handleConnect } from './connections/protocol.ts'
import { NovelOnDisk, Replica } from './novel-on-disk.ts'

/** Two windows and an assistant in one chapter, each word of theirs a mark that is found again. */
class Scene {
  readonly novel = new NovelOnDisk()
  readonly chapterId = this.novel.addChapter()
  /** What has to stand in the chapter, once. */
  readonly saved = new Set<string>()
  /** The words that wait in the spool, by the ids of their updates. */
  readonly staged = new Map<string, string>()
  windows: Replica[] = []
  #marks = 0

  /**
   * The closing bracket keeps marks apart: "<1>" is not found inside "<12>".
   */
  newMark = () => `<${this.#marks++}>`

  async openWindows(): Promise<void> {
    const { service, registry, spool } = this.novel
    this.windows = []
    for (const windowId of ['1', '2']) {
      const replica = new Replica()
      const push = (_channel: string, payload: unknown) => {
        replica.receive((payload as { updateBytes: Uint8Array }).updateBytes)
      }
      const page = { windowId, push }
      replica.receive((await handleConnect(service, registry, this.chapterId, page, spool)).stateUpdate)
      this.windows.push(replica)
    }
  }

  #placeOf(clientUpdateId: string) {
    return { projectId: this.novel.projectId, chapterId: this.chapterId, clientUpdateId }
  }

  async stage(mark: string, updateBytes: Uint8Array): Promise<string> {
    const clientUpdateId = randomUUID()
    await this.novel.spool.stageUpdate({ ...this.#placeOf(clientUpdateId), updateBytes })
    this.staged.set(clientUpdateId, mark)
    return clientUpdateId
  }

  async commit(clientUpdateId: string): Promise<void> {
    const mark = this.staged.get(clientUpdateId) ?? ''
    // A failure is swallowed and the id stays in staged, so a later commit can try it again.
    await this.novel.spool.commitStagedUpdate(this.#placeOf(clientUpdateId)).then(
      () => {
        this.staged.delete(clientUpdateId)
        if (mark) this.saved.add(mark)
      },
      () => {},
    )
  }

  /** A window deletes a paragraph with the words that it sees there, and no others. */
  async deleteParagraph(window: Replica, at: number): Promise<void> {
    const paragraph = nodesOf(bodyOf(window.doc))[at]
    if (paragraph?.kind !== 'block') return
    const seen = textOfBlock(paragraph.block)
    // Expectations drop before the commit, since a failed deletion stays staged and may still take
    // effect later. Staged updates keep their id with an empty mark: they must still be committed,
    // but their word is no longer expected.
    for (const mark of this.saved) if (seen.includes(mark)) this.saved.delete(mark)
    for (const [id, mark] of this.staged) if (seen.includes(mark)) this.staged.set(id, '')
    await this.commit(await this.stage('', window.remove(at)))
  }

  async letAssistantAppend(mark: string): Promise<void> {
    const edit = { mode: 'append' as const, text: mark }
    // This edit bypasses the spool, so after a failure nothing is left to retry and the mark is
    // not expected.
    await this.novel.service.applyProseEdit(this.chapterId, edit).then(
      () => this.saved.add(mark),
      () => {},
    )
  }

  /** Everything that had reached the disk comes back. */
  async crash(): Promise<void> {
    // Closing the connection also drops its TEMP trigger, so a full disk ends here.
    this.novel.restart()
    await this.openWindows()
    for (const mark of this.staged.values()) if (mark) this.saved.add(mark)
    this.staged.clear()
  }

  /** From now on a write of the journal fails whenever the coin says so. */
  fillDisk(coin: () => number): void {
    this.novel.database.read((connection) => connection.function('coin', coin))
    this.#exec(`CREATE TEMP TRIGGER IF NOT EXISTS full BEFORE INSERT ON main.chapter_yjs_journal
      WHEN coin() = 0 BEGIN SELECT raise(ABORT, 'disk full'); END`)
  }

  async emptyDisk(): Promise<void> {
    this.#exec('DROP TRIGGER IF EXISTS full')
    // A Map iterates in insertion order, so earlier updates go before those that continue them,
    // and it allows commit to delete entries meanwhile.
    for (const id of this.staged.keys()) await this.commit(id)
  }

  #exec(sql: string): void {
    this.novel.database.read((connection) => connection.exec(sql))
  }
}

test.each([1, 2, 3, 4, 5, 6])('every saved word stands once, whoever deletes or fails (%i)', async (seed) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  let state = seed * 7919
  // The same seed repeats the run. Seed 1 starts at 7919, the first call gives 382258049, and
  // modulo 2 that picks the window at index 1.
  const below = (limit: number) => (state = (state * 48271) % 2147483647) % limit
  const scene = new Scene()
  onTestFinished(() => scene.novel.remove())
  await scene.openWindows()
  const steps: ((window: Replica, mark: string) => unknown)[] = [
    async (window, mark) => scene.commit(await scene.stage(mark, window.type(mark))),
    async (window, mark) => scene.commit(await scene.stage(mark, window.type(mark))),
    async (window, mark) => scene.commit(await scene.stage(mark, window.write(mark, below(2)))),
    (window, mark) => scene.stage(mark, window.type(mark)),
    (window) => scene.deleteParagraph(window, below(3)),
    (_window, mark) => scene.letAssistantAppend(mark),
    () => scene.novel.service.flushCheckpoint(scene.chapterId, { accounting: true }),
    () => scene.crash(),
    () => scene.fillDisk(() => below(2)),
    () => scene.emptyDisk(),
  ]
  for (let step = 0; step < 60; step++) {
    const window = scene.windows[below(2)]
    if (window) await steps[below(steps.length)]?.(window, scene.newMark())
    const { plainText } = await scene.novel.service.getLiveBody(scene.chapterId)
    // For "<0><2><0>", splitting on "<0>" gives three parts, so a count of 2, a duplicate; a lost
    // word counts 0.
    const counts = [...scene.saved].map((mark) => [mark, plainText.split(mark).length - 1])
    expect(
      counts.filter(([, count]) => count !== 1),
      `step ${step}`,
    ).toEqual([])
  }
})
