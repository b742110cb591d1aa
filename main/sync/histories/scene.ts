/*
 * Turns the numbers of a step into concrete things to act on. A step names a computer and a place;
 * the constructor asks the history for the computer, and the getters read that computer's database
 * each time they are asked, so they follow what earlier steps have changed there. #pick makes the
 * choice and #pickLive narrows it to rows of novels that are not deleted. A getter answers
 * undefined when there is nothing to pick.
 */
import { awaitChapterTexts } from '../../novel/index.ts'
import { listAgentSkills } from '../../skills/index.ts'
import type { SyncedComputer } from '../synced-computer.ts'
import type { History } from './history.ts'

export interface Step {
  does: string
  computer: number
  /** Tells what of all that there is. */
  place: number
}

/** What is there to do something with. */
export class Scene {
  readonly history: History
  readonly computer: SyncedComputer
  readonly index: number
  readonly place: number
  readonly word: () => string

  constructor(history: History, { computer, place }: Step) {
    this.history = history
    this.computer = history.turnOf(computer)
    this.index = computer
    this.place = place
    this.word = history.newWord
  }

  /**
   * Sorting by id makes the choice repeatable for the same rows. The place wraps around: with
   * three rows, place 7 gives index 1. Without rows the remainder is NaN and the answer undefined.
   */
  #pick(from: string, place = this.place): string | undefined {
    const ids = this.computer.all(`SELECT ${from} ORDER BY 1`).map((row) => Object.values(row as object)[0])
    return ids[place % ids.length] as string | undefined
  }
  /**
   * An omitted place reaches #pick as undefined, which lets its default, this.place, apply.
   */
  #pickLive = (table: string, place?: number) =>
    this.#pick(
      `${table}.id FROM ${table} JOIN projects ON projects.id = project_id
       WHERE ${table}.deleted_at IS NULL AND projects.deleted_at IS NULL`,
      place,
    )

  get novel() {
    return this.#pick('id FROM projects WHERE deleted_at IS NULL')
  }
  get deletedNovel() {
    return this.#pick('id FROM projects WHERE deleted_at IS NOT NULL AND permanently_deleted = 0')
  }
  get chapter() {
    return this.#pickLive('chapters')
  }
  get volume() {
    return this.#pickLive('outline_nodes')
  }
  get asset() {
    return this.#pickLive('assets')
  }
  /**
   * The id after that of asset, wrapping to the first; a lone asset is the answer of both.
   */
  get otherAsset() {
    return this.#pickLive('assets', this.place + 1)
  }
  get plotline() {
    return this.#pickLive('plotlines')
  }
  get state() {
    return this.#pickLive('asset_state_deltas')
  }
  get memory() {
    return this.#pick('id FROM user_memories WHERE deleted_at IS NULL')
  }
  get skill() {
    const own = this.computer.db.read((db) => listAgentSkills(db)).filter(({ source }) => source === 'user')
    return own[this.place % own.length]?.id
  }
  chaptersIn = (volume: string) =>
    this.computer
      .all('SELECT id FROM chapters WHERE volume_id = ? AND deleted_at IS NULL', volume)
      .map((row) => (row as { id: string }).id)

  /** Whoever wants to change or delete a chapter waits for its text. */
  hasTexts = (chapters: readonly string[]) =>
    awaitChapterTexts(this.computer.db, chapters).then(
      () => true,
      () => false,
    )
}
