import type { ToolScope } from '../../../assistant/index.ts'
import type {
  ChapterSettlement,
  ChapterStory,
  RecordChange,
  SettlementWarning,
} from '../../../story/index.ts'

// A settlement in the author's words: what they decide on, and what they can read afterwards.

type Language = ToolScope['language']

const WORDS = {
  'zh-CN': {
    colon: '：',
    comma: '、',
    event: '事件',
    knew: '（当场知情）',
    noLonger: '不再成立',
    believes: '相信',
    suspects: '怀疑',
    rejects: '不信',
    unknown: '不再知道',
    learns: '得知',
    forgets: '忘了',
    resolve: '收束',
    reopen: '重启',
    promise: '承诺',
    due: (chapter: number) => `（第 ${chapter} 章前）`,
    pays: '兑现',
    appearing: '出场',
    nobody: '无',
    yours: '（你改过）',
    removed: '（你删过）',
    dependents: (name: string, chapters: string) =>
      `撤回的事件「${name}」在别的章节还有记录指向它：${chapters}。这些记录不会被连带删除，也不会阻断阅读；同步那些章节时它们会被标注出来，由那一章自己清理。`,
    records: (chapter: number, count: number) => `第 ${chapter} 章 ${count} 条`,
    reused: (requested: string, known: string) =>
      `命题「${requested}」与本书已有的「${known}」是同一句，已合并到既有那条；下次直接引用它。`,
    reopened: (promise: string) => `承诺「${promise}」重新回到未兑现：兑现它的那条效果已不再声明兑现。`,
    dangling: (count: number) =>
      `本章还有 ${count} 条记录指向已不存在的事件；下次 prepare 会逐条标注，在那次同步里对账清理即可。`,
    missing: (count: number) => `${count} 个出场资产 id 在本作品里查不到，未建立关联。`,
  },
  'en-US': {
    colon: ': ',
    comma: ', ',
    event: 'Event',
    knew: ' (saw it)',
    noLonger: 'no longer so',
    believes: 'believes',
    suspects: 'suspects',
    rejects: 'does not believe',
    unknown: 'no longer knows',
    learns: 'learns of',
    forgets: 'no longer knows of',
    resolve: 'resolved',
    reopen: 'reopened',
    promise: 'promises',
    due: (chapter: number) => ` (by chapter ${chapter})`,
    pays: 'pays off',
    appearing: 'Appearing',
    nobody: 'nobody',
    yours: ' (as you corrected it)',
    removed: ' (you had removed it)',
    dependents: (name: string, chapters: string) =>
      `Other chapters still speak of the event "${name}", which was taken back: ${chapters}. Settling them again clears it up.`,
    records: (chapter: number, count: number) => `chapter ${chapter} (${count})`,
    reused: (requested: string, known: string) =>
      `"${requested}" says the same as "${known}", which the novel had already.`,
    reopened: (promise: string) => `The promise "${promise}" is open again.`,
    dangling: (count: number) => `${count} records of this chapter speak of something that is gone.`,
    missing: (count: number) => `${count} of those who appear are no longer in the novel.`,
  },
} as const

const byRole = (one: { role: string }, other: { role: string }) =>
  Number(one.role === 'aware') - Number(other.role === 'aware')

/** One line for each record that changes, as it was and as it will be. */
export function settlementLines(
  settlement: ChapterSettlement,
  chapter: ChapterStory,
  promiseText: (promiseId: string) => string,
  language: Language,
): { before: string; after: string } {
  const words = WORDS[language]
  const { colon, comma } = words
  const before: string[] = []
  const after: string[] = []
  const removed = new Set(
    chapter.removedByAuthor.map(({ section, key }) => JSON.stringify([section, ...key])),
  )
  const tell = <Fields extends object>(
    section: string,
    changes: readonly RecordChange<Fields>[],
    keyOf: (record: Fields) => string[],
    lineOf: (record: Fields) => string,
  ) => {
    for (const change of changes) {
      if (change.disposition === 'keep') continue
      const record = change.disposition === 'create' ? undefined : change.before
      const next = change.disposition === 'retract' ? undefined : change.after
      const was = record && lineOf(record)
      const becomes = next && lineOf(next)
      if (was === becomes) continue
      if (record) before.push(was + (record.changedByAuthor ? words.yours : ''))
      const isBack = next && !record && removed.has(JSON.stringify([section, ...keyOf(next)]))
      if (next) after.push(becomes + (isBack ? words.removed : ''))
    }
  }
  const sentence = (...parts: (string | null | false | undefined)[]) => parts.filter(Boolean).join(' · ')
  tell(
    'events',
    settlement.events,
    ({ name }) => [name],
    ({ name, summary, canonicalDetail, storyTimeText, links }) =>
      sentence(
        `${words.event}${colon}${name}`,
        summary,
        canonicalDetail,
        storyTimeText,
        // Who took part and knows of it is one person.
        [...new Map(links.toSorted(byRole).map((link) => [link.assetId, link])).values()]
          .map(({ assetName, role }) => assetName + (role === 'aware' ? words.knew : ''))
          .join(comma),
      ),
  )
  tell(
    'states',
    settlement.states,
    ({ assetRef, facet }) => [assetRef, facet],
    ({ assetName, facet, value }) => `${assetName} · ${facet}${colon}${value ?? words.noLonger}`,
  )
  tell(
    'knowledge',
    settlement.knowledge,
    ({ characterRef, claimRef }) => [characterRef, claimRef],
    ({ characterName, stance, claimText }) => `${characterName} ${words[stance]}${colon}${claimText}`,
  )
  tell(
    'awareness',
    settlement.awareness,
    ({ characterRef, eventRef }) => [characterRef, eventRef],
    ({ characterName, awareness, eventName }) =>
      `${characterName} ${awareness === 'aware' ? words.learns : words.forgets}${colon}${eventName}`,
  )
  tell(
    'plotlines',
    settlement.plotlines,
    ({ plotlineRef }) => [plotlineRef],
    (effect) =>
      sentence(
        `${effect.plotlineName}${colon}${effect.meaning}`,
        effect.newCurrentState,
        effect.lifecycleAction && words[effect.lifecycleAction],
        ...effect.opensPromises.map(
          ({ description, dueChapterOrder }) =>
            `${words.promise}${colon}${description}${dueChapterOrder === null ? '' : words.due(dueChapterOrder)}`,
        ),
        ...effect.paysOffPromiseRefs.map((id) => `${words.pays}${colon}${promiseText(id)}`),
      ),
  )
  if (settlement.appearing) {
    const listed = (names: string[]) =>
      `${words.appearing}${colon}${names.toSorted().join(comma) || words.nobody}`
    const was = listed(chapter.appearingAssets.map(({ assetName }) => assetName))
    const becomes = listed(settlement.appearing.map(({ name }) => name))
    if (was !== becomes) {
      if (chapter.appearingAssets.length) before.push(was)
      after.push(becomes)
    }
  }
  return { before: before.join('\n'), after: after.join('\n') }
}

/** What the author should know of a settlement that has gone through. */
export function describeWarning(
  warning: SettlementWarning,
  language: Language,
): { kind: string; message: string } {
  const words = WORDS[language]
  const { kind } = warning
  switch (kind) {
    case 'retracted_event_dependents': {
      const chapters = warning.chapters.map(({ orderIndex, records }) => words.records(orderIndex, records))
      return { kind, message: words.dependents(warning.name, chapters.join(words.comma)) }
    }
    case 'reused_claim':
      return { kind, message: words.reused(warning.requestedText, warning.claimText) }
    case 'reopened_promise':
      return { kind, message: words.reopened(warning.description) }
    case 'dangling_reference':
      return { kind, message: words.dangling(warning.count) }
    case 'unknown_appearing_asset':
      return { kind, message: words.missing(warning.ids.length) }
  }
}
