import { type Connection, type Env, type NarrativeLanguage, statement } from '../../../runtime/index.ts'
import type { ChangesetSection } from '../changeset.ts'
import type { ChapterStory, Told } from '../preparation.ts'
import {
  type ChapterStorySyncError,
  type NameOf,
  refuseItem,
  renderOmissions,
  syncRefusal,
  tell,
} from '../refusals.ts'

/** What every group of records is settled with. */
export interface Settling {
  connection: Connection
  projectId: string
  chapter: ChapterStory
  /** Of refusals. */
  language: NarrativeLanguage
  nameOf: NameOf
  /** The ids of the events that this settlement makes, by the names that the changeset gives them. */
  newEvents: ReadonlyMap<string, string>
  retractedEvents: ReadonlySet<string>
  env: Env
}

export type RecordChange<Fields> =
  | { disposition: 'create'; after: Fields }
  /** What is still marked afterwards says no less of what its author has made of it. */
  | { disposition: 'revise'; before: Told<Fields>; after: Told<Fields> }
  | { disposition: 'keep'; before: Told<Fields> }
  | { disposition: 'retract'; before: Told<Fields> }

interface Disposed {
  disposition: 'create' | 'keep' | 'revise' | 'retract'
}

type Written<Item> = Exclude<Item, { disposition: 'keep' | 'retract' }>

/**
 * One kind of record: how the items of a changeset become records, and how these are written. What a record is about, its
 * key, stays; a chapter has one record for each key.
 */
export interface RecordGroup<Item extends Disposed, Fields> {
  section: ChangesetSection
  keyOf(record: Fields): string[]
  /** The key of what an item speaks of. `label` opens every message about the item. */
  keyOfItem(settling: Settling, item: Item, label: string): string[]
  /** The whole record after a creation or a revision; what an item leaves out is taken from `before`. */
  recordAfter(settling: Settling, item: Written<Item>, before: Fields | undefined, label: string): Fields
  save(settling: Settling, after: Fields, before: Fields | undefined): void
  retract(settling: Settling, before: Fields): void
  /** It goes with something else that the changeset retracts, whatever that says of it. */
  goesAnyway?(settling: Settling, record: Fields): boolean
  /** How a record is called that a changeset forgot. */
  labelOf(settling: Settling, record: Fields): string
  /** In Chinese, then in English. */
  words: {
    noun: readonly [string, string]
    /** Codes such as `missing_state_dispositions`. */
    code: string
    retractHint: readonly [string, string]
    twice: (settling: Settling, key: readonly string[]) => readonly [string, string]
    exists: (settling: Settling, record: Fields) => readonly [string, string]
  }
  /** Why the chapter has no record of this key: another chapter has it, or nobody. */
  missing(settling: Settling, key: readonly string[], label: string): ChapterStorySyncError
}

const textOf = (key: readonly string[]): string => JSON.stringify(key)

/** Answers every record that the chapter has, or refuses the changeset. Writes nothing. */
export function resolveGroup<Item extends Disposed, Fields extends object>(
  settling: Settling,
  group: RecordGroup<Item, Fields>,
  told: readonly Told<Fields>[],
  items: readonly Item[],
): RecordChange<Fields>[] {
  const { section, words } = group
  const open = new Map(told.map((record) => [textOf(group.keyOf(record)), record]))
  const answered = new Set<string>()
  const changes = items.map((item, index): RecordChange<Fields> => {
    const label = `${section}[${index}]`
    const key = group.keyOfItem(settling, item, label)
    const id = textOf(key)
    if (answered.has(id))
      throw refuseItem(settling, `duplicate_${words.code}_disposition`, label, ...words.twice(settling, key))
    answered.add(id)
    const before = open.get(id)
    open.delete(id)
    if (item.disposition === 'create') {
      if (before)
        throw refuseItem(
          settling,
          `duplicate_${words.code}_disposition`,
          label,
          ...words.exists(settling, before),
        )
      return {
        disposition: 'create',
        after: group.recordAfter(settling, item as Written<Item>, undefined, label),
      }
    }
    if (!before) throw group.missing(settling, key, label)
    if (item.disposition !== 'revise') {
      const disposition = group.goesAnyway?.(settling, before) ? 'retract' : item.disposition
      return { disposition: disposition as 'keep' | 'retract', before }
    }
    const after = group.recordAfter(settling, item as Written<Item>, before, label)
    return isSame(before, after) ? { disposition: 'keep', before } : { disposition: 'revise', before, after }
  })
  const [going, omitted] = [true, false].map((goes) =>
    [...open.values()].filter((record) => (group.goesAnyway?.(settling, record) ?? false) === goes),
  )
  if (omitted!.length) throw forgotten(settling, group, omitted!)
  return [...changes, ...going!.map((before) => ({ disposition: 'retract' as const, before }))]
}

/** Who has changed the record before says nothing of the record. */
const isSame = <Fields extends object>(before: Told<Fields>, after: Fields): boolean =>
  textOfFields({ ...before, changedByAuthor: undefined }) === textOfFields(after)

const textOfFields = (fields: object): string =>
  JSON.stringify(
    Object.entries(fields)
      .filter(([, value]) => value !== undefined)
      .toSorted(([one], [other]) => (one < other ? -1 : 1)),
  )

function forgotten<Item extends Disposed, Fields>(
  settling: Settling,
  group: RecordGroup<Item, Fields>,
  records: readonly Fields[],
): ChapterStorySyncError {
  const { noun, code, retractHint } = group.words
  const omissions = renderOmissions(
    settling,
    records.map((record) => group.labelOf(settling, record)),
  )
  return syncRefusal(
    `missing_${code}_dispositions`,
    tell(
      settling,
      `第 ${settling.chapter.orderIndex} 章还有 ${records.length} 条既有${noun[0]}没有在本次 changeset 里表态：${omissions}。每条必须给出 keep（仍然成立）/ revise（同一条需要修正）/ retract（${retractHint[0]}），漏一条即整次拒绝；完整清单见上次 prepare。`,
      `Chapter ${settling.chapter.orderIndex} has these ${noun[1]} already, and the changeset says nothing of them: ${omissions}. Each needs keep (it still holds), revise (the same one, corrected) or retract (${retractHint[1]}); with one left out, nothing is saved. The last prepare has the complete list.`,
    ),
  )
}

export function writeGroup<Item extends Disposed, Fields>(
  settling: Settling,
  group: RecordGroup<Item, Fields>,
  changes: readonly RecordChange<Fields>[],
): void {
  for (const change of changes) {
    if (change.disposition === 'create') group.save(settling, change.after, undefined)
    else if (change.disposition === 'revise') group.save(settling, change.after, change.before)
    else if (change.disposition === 'retract') group.retract(settling, change.before)
  }
}

/** Absent keeps what is stored, null clears it. */
export const given = <T>(value: T | null | undefined, stored: T | null | undefined): T | null =>
  value === undefined ? (stored ?? null) : value

/** Where a record is that a changeset looked for in the wrong chapter. */
export function ofOtherChapter(
  { chapter }: Settling,
  orderIndex: number | null,
): readonly [chinese: string, english: string] {
  const owner =
    orderIndex === null
      ? ['基础设定（无章节锚点）', 'what holds from the start, without a chapter']
      : [`第 ${orderIndex} 章`, `chapter ${orderIndex}`]
  return [
    `属于${owner[0]}，不属于第 ${chapter.orderIndex} 章。一次同步只能改本章自己的记录；要改它请同步那一章。`,
    `belongs to ${owner[1]}, not to chapter ${chapter.orderIndex}. A settlement changes only the records of its own chapter: settle that one to change it.`,
  ]
}

/** Also when the asset is deleted. */
export const assetName = ({ connection }: Settling, id: string): string =>
  (statement(connection, 'SELECT name FROM assets WHERE id = ?').pluck().get(id) as string | undefined) ?? ''
