import {
  beforePlace,
  BEGINNING,
  getProjectOpenState,
  isBefore,
  placeBehind,
  placeOf,
} from '../../novel/index.ts'
import { assistantRuntimeCopy, fillCopy } from '../../prompts/index.ts'
import { type Connection, type NarrativeLanguage, statement } from '../../runtime/index.ts'
import {
  getWritingFrontierOrder,
  listPendingPlotlineProposals,
  listPlotlinesWithEffectState,
  resolveFrontierChapter,
} from '../../story/index.ts'
import { type HandleScope, mentionObject } from '../calls/index.ts'
import { buildProjectMemoryContext } from './memory-context.ts'

const MAX_LISTED_PLOTLINE_PROPOSALS = 8

/** What of the novel moves on while it is written. It runs in a write, for the handles. */
export function buildAssistantProjectWorkState(
  connection: Connection,
  scope: HandleScope,
  projectId: string,
  language: NarrativeLanguage,
): string {
  return [
    buildProjectMemoryContext(connection, scope, projectId, language, { anchored: true }),
    buildWritingFrontierContext(connection, projectId, language),
    buildPlotlineOverview(connection, scope, projectId, language),
    buildPlotlineProposalNotice(connection, projectId, language),
  ]
    .filter(Boolean)
    .join('\n')
}

interface ChapterRow {
  id: string
  index: number
  title: string
  /** Null while its text is on its way from another computer. */
  words: number | null
  summary: string
}

const CHAPTERS = `
  SELECT id, order_index AS "index", title, iif(text_hash IS NULL, NULL, word_count) AS words,
    coalesce(outline_summary, '') AS summary
  FROM chapters WHERE project_id = @projectId AND deleted_at IS NULL`

function buildWritingFrontierContext(
  connection: Connection,
  projectId: string,
  language: NarrativeLanguage,
): string {
  const copy = assistantRuntimeCopy[language]
  const latest = resolveFrontierChapter(connection, projectId)
  const behind = { projectId, ...beforePlace(placeBehind(latest ?? BEGINNING)) }
  const chapter = (which: string, id: string | null = null) =>
    statement(connection, `${CHAPTERS} AND ${which} LIMIT 1`).get({ ...behind, id }) as ChapterRow | undefined
  const written = latest && chapter('id = @id', latest.id)
  const open = chapter('id = @id', getProjectOpenState(connection, projectId)?.lastOpenChapterId ?? null)
  const next = chapter(`NOT ${isBefore('chapters')} ORDER BY ${placeOf('chapters')}`)
  const planned = statement(connection, `SELECT count(*) FROM (${CHAPTERS} AND NOT ${isBefore('chapters')})`)
    .pluck()
    .get(behind) as number
  const withLength = (label: string, { words, ...named }: ChapterRow) =>
    fillCopy(label, named) + (words === null ? '' : fillCopy(copy.chapterLengthSuffix, { words }))
  const summary = next?.summary.trim()
  return [
    copy.frontierHeader,
    written ? withLength(copy.latestWrittenLabel, written) : copy.noWrittenChapters,
    ...(open ? [withLength(copy.activeChapterLabel, open)] : []),
    ...(next
      ? [
          fillCopy(copy.nextOutlineLabel, { index: next.index, title: next.title }) +
            (summary ? (language === 'zh-CN' ? `（${summary}）` : ` (${summary})`) : ''),
        ]
      : []),
    fillCopy(copy.futureOutlineLabel, { count: planned }),
  ].join('\n')
}

function buildPlotlineOverview(
  connection: Connection,
  scope: HandleScope,
  projectId: string,
  language: NarrativeLanguage,
): string {
  const copy = assistantRuntimeCopy[language]
  const frontier = getWritingFrontierOrder(connection, projectId)
  const running = listPlotlinesWithEffectState(connection, projectId, frontier).filter(
    ({ lifecycleStatus }) => lifecycleStatus === 'active' || lifecycleStatus === 'planned',
  )
  const lines = running.map(({ id, name, lifecycleStatus: status, currentState, intentSummary }) => {
    const state = currentState?.trim() || intentSummary?.trim() || '—'
    return fillCopy(copy.plotlineItemLabel, {
      name: `${mentionObject(connection, scope, 'plotline', id)} ${name}`,
      status,
      state,
    })
  })
  return lines.length > 0 ? [copy.plotlinesHeader, ...lines].join('\n') : ''
}

function buildPlotlineProposalNotice(
  connection: Connection,
  projectId: string,
  language: NarrativeLanguage,
): string {
  const copy = assistantRuntimeCopy[language]
  const names = listPendingPlotlineProposals(connection, projectId)
  if (names.length === 0) return ''
  if (names.length > MAX_LISTED_PLOTLINE_PROPOSALS)
    return fillCopy(copy.plotlineProposalCountLabel, { count: names.length })
  const lines = names.map((name) => fillCopy(copy.plotlineProposalItemLabel, { name }))
  return [copy.plotlineProposalsHeader, ...lines].join('\n')
}
