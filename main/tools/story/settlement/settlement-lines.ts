import type { StoryFactChange } from '../../../../shared/assistant/index.ts'
import type { Language } from '../../../../shared/text/index.ts'
import type {
  ChapterSettlement,
  ChapterStory,
  RecordChange,
  SettlementWarning,
} from '../../../story/index.ts'

// A settlement in the author's words: what they decide on, and what they can read afterwards.

/** What stands around the names and texts of a record. */
interface LineWords {
  colon: string
  comma: string
  event: string
  knew: string
  noLonger: string
  believes: string
  suspects: string
  rejects: string
  unknown: string
  learns: string
  forgets: string
  resolve: string
  reopen: string
  promise: string
  due: (chapter: number) => string
  pays: string
  appearing: string
  nobody: string
}

const LINES: Record<Language, LineWords> = {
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
    due: (chapter) => `（第 ${chapter} 章前）`,
    pays: '兑现',
    appearing: '出场',
    nobody: '无',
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
    due: (chapter) => ` (by chapter ${chapter})`,
    pays: 'pays off',
    appearing: 'Appearing',
    nobody: 'nobody',
  },
  'ja-JP': {
    colon: '：',
    comma: '、',
    event: '出来事',
    knew: '（その場で知る）',
    noLonger: 'もう成り立たない',
    believes: '信じている',
    suspects: 'もしやと思っている',
    rejects: '嘘だと思っている',
    unknown: 'もう知らない',
    learns: '知る',
    forgets: 'もう知らない',
    resolve: '決着',
    reopen: '再開',
    promise: '約束',
    due: (chapter) => `（第${chapter}章まで）`,
    pays: '回収',
    appearing: '登場',
    nobody: 'なし',
  },
  'ko-KR': {
    colon: ': ',
    comma: ', ',
    event: '사건',
    knew: '(현장에서 앎)',
    noLonger: '더는 아님',
    believes: '믿음',
    suspects: '짐작함',
    rejects: '거짓이라 여김',
    unknown: '더는 모름',
    learns: '알게 됨',
    forgets: '더는 모름',
    resolve: '마무리됨',
    reopen: '다시 시작됨',
    promise: '약속',
    due: (chapter) => `(${chapter}화까지)`,
    pays: '회수',
    appearing: '등장',
    nobody: '없음',
  },
  'vi-VN': {
    colon: ': ',
    comma: ', ',
    event: 'Sự kiện',
    knew: ' (chứng kiến)',
    noLonger: 'không còn nữa',
    believes: 'tin là thật',
    suspects: 'ngờ là thật',
    rejects: 'cho là giả',
    unknown: 'không còn biết',
    learns: 'biết được',
    forgets: 'không còn biết',
    resolve: 'đã khép lại',
    reopen: 'mở lại',
    promise: 'lời hứa',
    due: (chapter) => ` (đến chương ${chapter})`,
    pays: 'hồi đáp',
    appearing: 'Xuất hiện',
    nobody: 'không có ai',
  },
  'th-TH': {
    colon: ': ',
    comma: ', ',
    event: 'เหตุการณ์',
    knew: ' (อยู่ในเหตุการณ์)',
    noLonger: 'ไม่เป็นเช่นนั้นแล้ว',
    believes: 'เชื่อว่าจริง',
    suspects: 'สงสัยว่าอาจจริง',
    rejects: 'คิดว่าไม่จริง',
    unknown: 'ไม่รู้อีกต่อไป',
    learns: 'ได้รู้',
    forgets: 'ไม่รู้อีกต่อไป',
    resolve: 'คลี่คลายแล้ว',
    reopen: 'กลับมาดำเนินต่อ',
    promise: 'คำสัญญา',
    due: (chapter) => ` (ภายในตอนที่ ${chapter})`,
    pays: 'คลายปม',
    appearing: 'ปรากฏตัว',
    nobody: 'ไม่มี',
  },
}

const WARNINGS = {
  'zh-CN': {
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
    dependents: (name: string, chapters: string) =>
      `Other chapters still speak of the event "${name}", which was taken back: ${chapters}. Settling them again clears it up.`,
    records: (chapter: number, count: number) => `chapter ${chapter} (${count})`,
    reused: (requested: string, known: string) =>
      `"${requested}" says the same as "${known}", which the novel had already.`,
    reopened: (promise: string) => `The promise "${promise}" is open again.`,
    dangling: (count: number) => `${count} records of this chapter speak of something that is gone.`,
    missing: (count: number) => `${count} of those who appear are no longer in the novel.`,
  },
  'ja-JP': {
    dependents: (name: string, chapters: string) =>
      `取り消した出来事「${name}」が、ほかの章の記録にまだ残っています：${chapters}。その章の物語の記録を更新すると整理されます。`,
    records: (chapter: number, count: number) => `第${chapter}章（${count}件）`,
    reused: (requested: string, known: string) =>
      `「${requested}」は、作品にすでにある「${known}」と同じ内容です。`,
    reopened: (promise: string) => `約束「${promise}」は未回収に戻りました。`,
    dangling: (count: number) => `この章の記録${count}件が、もうないものに触れています。`,
    missing: (count: number) => `登場するもののうち${count}件は、もう作品にありません。`,
  },
  'ko-KR': {
    dependents: (name: string, chapters: string) =>
      `철회한 사건 ‘${name}’에 대한 기록이 다른 회차에 남아 있습니다: ${chapters}. 그 회차의 이야기 기록을 업데이트하면 정리됩니다.`,
    records: (chapter: number, count: number) => `${chapter}화(${count}개)`,
    reused: (requested: string, known: string) =>
      `새 기록 ‘${requested}’: 작품에 이미 있는 ‘${known}’ 기록과 같은 내용입니다.`,
    reopened: (promise: string) => `다시 미회수가 된 약속: ‘${promise}’`,
    dangling: (count: number) => `이 회차의 기록 ${count}개가 이미 없는 것을 언급합니다.`,
    missing: (count: number) => `등장하는 것 중 ${count}개는 이제 작품에 없습니다.`,
  },
  'vi-VN': {
    dependents: (name: string, chapters: string) =>
      `Các chương khác vẫn nhắc đến sự kiện “${name}” đã rút lại: ${chapters}. Cập nhật ghi chép truyện của các chương đó sẽ giải quyết việc này.`,
    records: (chapter: number, count: number) => `chương ${chapter} (${count})`,
    reused: (requested: string, known: string) =>
      `“${requested}” trùng ý với “${known}” đã có trong tác phẩm.`,
    reopened: (promise: string) => `Lời hứa “${promise}” trở lại trạng thái chưa hồi đáp.`,
    dangling: (count: number) => `${count} ghi chép của chương nhắc đến thứ không còn nữa.`,
    missing: (count: number) => `${count} mục xuất hiện trong chương không còn trong tác phẩm.`,
  },
  'th-TH': {
    dependents: (name: string, chapters: string) =>
      `ตอนอื่นยังกล่าวถึงเหตุการณ์ “${name}” ที่ถอนไปแล้ว: ${chapters} อัปเดตบันทึกเรื่องของตอนเหล่านั้นเพื่อจัดการให้เรียบร้อย`,
    records: (chapter: number, count: number) => `ตอนที่ ${chapter} (${count})`,
    reused: (requested: string, known: string) => `“${requested}” มีความหมายเดียวกับ “${known}” ที่มีอยู่แล้วในนิยาย`,
    reopened: (promise: string) => `คำสัญญา “${promise}” กลับไปเป็นยังไม่คลาย`,
    dangling: (count: number) => `บันทึก ${count} รายการของตอนกล่าวถึงสิ่งที่ไม่มีแล้ว`,
    missing: (count: number) => `สิ่งที่ปรากฏในตอน ${count} รายการไม่มีในนิยายแล้ว`,
  },
} as const

const byRole = (one: { role: string }, other: { role: string }) =>
  Number(one.role === 'aware') - Number(other.role === 'aware')

export interface SettlementLines {
  before: string
  after: string
  /** The same, record by record. */
  facts: StoryFactChange[]
  /** How many records stay as they are. */
  kept: number
}

/** One line for each record that a chapter has. */
export function storyLines(
  chapter: ChapterStory,
  promiseText: (promiseId: string) => string,
  language: Language,
): string {
  const told = <Fields>(records: readonly Fields[]) =>
    records.map((after) => ({ disposition: 'create', after }) as const)
  const { events, states, knowledge, awareness, plotlines, appearingAssets } = chapter
  const settlement = {
    events: told(events),
    states: told(states),
    knowledge: told(knowledge),
    awareness: told(awareness),
    plotlines: told(plotlines),
    appearing: appearingAssets.map(({ assetRef: id, assetName: name }) => ({ id, name })),
  }
  const untold = { ...chapter, appearingAssets: [], removedByAuthor: [] }
  return settlementLines(settlement, untold, promiseText, language).after
}

/** One line for each record that changes, as it was and as it will be. */
export function settlementLines(
  settlement: Omit<ChapterSettlement, 'unknownAppearing' | 'reusedClaims' | 'needsAuthor'>,
  chapter: ChapterStory,
  promiseText: (promiseId: string) => string,
  language: Language,
): SettlementLines {
  const words = LINES[language]
  const { colon, comma } = words
  const facts: StoryFactChange[] = []
  let kept = 0
  const removedByAuthor = new Set(
    chapter.removedByAuthor.map(({ section, key }) => JSON.stringify([section, ...key])),
  )
  const tell = <Fields extends object>(
    section: StoryFactChange['section'],
    changes: readonly RecordChange<Fields>[],
    keyOf: (record: Fields) => string[],
    lineOf: (record: Fields) => string,
  ) => {
    for (const change of changes) {
      if (change.disposition === 'keep') {
        kept++
        continue
      }
      const record = change.disposition === 'create' ? undefined : change.before
      const next = change.disposition === 'retract' ? undefined : change.after
      const was = record && lineOf(record)
      const becomes = next && lineOf(next)
      if (was === becomes) continue
      const wasRemoved = next && !record && removedByAuthor.has(JSON.stringify([section, ...keyOf(next)]))
      const authored = record?.changedByAuthor ? 'corrected' : wasRemoved ? 'removed' : undefined
      facts.push({ section, before: was, after: becomes, authored })
    }
  }
  const sentence = (...parts: (string | null | false | undefined)[]) => parts.filter(Boolean).join(' · ')
  tell(
    'events',
    settlement.events,
    ({ name }) => [name],
    ({ name, summary, canonicalDetail, storyTimeText, links }) =>
      sentence(
        name,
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
    const listed = (names: string[]) => names.toSorted().join(comma) || words.nobody
    const was = listed(chapter.appearingAssets.map(({ assetName }) => assetName))
    const becomes = listed(settlement.appearing.map(({ name }) => name))
    if (was !== becomes)
      facts.push({
        section: 'appearing',
        before: chapter.appearingAssets.length ? was : undefined,
        after: becomes,
      })
  }
  // Alone in a line, a name doesn't say what it is.
  const labels: Partial<Record<StoryFactChange['section'], string>> = {
    events: words.event + colon,
    appearing: words.appearing + colon,
  }
  const textOf = (side: 'before' | 'after') =>
    facts
      .flatMap(({ section, [side]: text }) => (text === undefined ? [] : (labels[section] ?? '') + text))
      .join('\n')
  return { before: textOf('before'), after: textOf('after'), facts, kept }
}

/** What the author should know of a settlement that has gone through. */
export function describeWarning(
  warning: SettlementWarning,
  language: Language,
): { kind: string; message: string } {
  const words = WARNINGS[language]
  const { kind } = warning
  switch (kind) {
    case 'retracted_event_dependents': {
      const chapters = warning.chapters.map(({ orderIndex, records }) => words.records(orderIndex, records))
      return { kind, message: words.dependents(warning.name, chapters.join(LINES[language].comma)) }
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
