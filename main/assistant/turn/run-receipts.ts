/*
 * Writes the closing message of a run from its stored tool calls, without asking a model.
 * `endWithReceipts` builds the text in one read, stores it as a final piece under a new step, and
 * returns it as the run's end. To build it, the writes are taken from the compiled transcript and
 * sorted into buckets by receipt, verdict and result. The labels in a bucket are then counted into
 * one line, in the run's language. A write counts as done only if a local receipt backs it.
 */
import { asObject } from '../../../shared/assistant/tool-input/index.ts'
import {
  assistantRuntimeLanguage,
  type Connection,
  type LocalDatabase,
  type NarrativeLanguage,
} from '../../runtime/index.ts'
import {
  allocateRunStepSequence,
  compileTranscript,
  createRunPieces,
  loadTranscriptSnapshot,
  type NeutralToolCall,
  readRunTurnContext,
  requireRun,
  type RunEnd,
  SAFE_EXTERNAL_READS,
} from '../record/index.ts'

/**
 * The order in the message is that of the `buckets` keys in `COPY`, not of this union.
 */
type Bucket = 'saved' | 'draft' | 'review' | 'local' | 'uncertain' | 'notWritten'
/**
 * A tool's stored result. Its values are unknown, so types are checked before a value is used as
 * an id or a revision.
 */
type Fields = Record<string, unknown>

const COPY = {
  'zh-CN': {
    opening:
      '本轮达到资源限制，模型未返回可用的收尾答复。以下依据本轮本地执行记录自动核对；它不能推断你的整个任务已完成。',
    closing: '请根据当前项目和本轮工具记录核对剩余目标，再继续；不要重复已确认的写入。',
    buckets: {
      saved: '已确认正式保存',
      draft: '已写入草稿，尚未正式发布',
      review: '等待作者确认',
      local: '已确认本地写入，生效范围请查看工具记录',
      uncertain: '状态不能从本地写入回执确认',
      notWritten: '未执行或失败的写入调用',
    },
    counted: (label: string, count: number) => `${label} ${count}次`,
    separator: '、',
    more: '等',
    other: '工具',
  },
  'en-US': {
    opening:
      'This run reached a resource limit and the model returned no usable wrap-up. The following is based on this run’s local execution records; it does not establish that the whole task is complete.',
    closing:
      'Check the current project and this run’s tool records before continuing; do not repeat confirmed writes.',
    buckets: {
      saved: 'Confirmed saved',
      draft: 'Written to a draft, not published',
      review: 'Awaiting author review',
      local: 'Confirmed local writes; inspect tool records for scope',
      uncertain: 'Status not established by a local write receipt',
      notWritten: 'Write calls not executed or failed',
    },
    counted: (label: string, count: number) => `${label} ×${count}`,
    separator: ', ',
    more: ', and others',
    other: 'tool',
  },
} as const satisfies Record<NarrativeLanguage, unknown>

/** What a write was about: by the kind that its result names, else by its tool. */
const LABELS: Readonly<Record<string, readonly [chinese: string, english: string]>> = {
  'project-rules': ['写作规则', 'Writing rules'],
  'project-synopsis': ['小说总纲', 'Novel overview'],
  'pitch-section': ['立项企划', 'Story pitch'],
  chapter: ['章节正文', 'Chapter text'],
  'chapter-outline': ['大纲', 'Outline'],
  'volume-outline': ['大纲', 'Outline'],
  skill: ['Skill', 'Skill'],
  template: ['创作模板', 'Writing template'],
  manage_skill: ['Skill', 'Skill'],
  edit_document: ['文档修改', 'Document edit'],
  replace_document: ['文档改写', 'Document rewrite'],
  write_planned_chapter: ['章节正文', 'Chapter text'],
  create_project: ['新建小说', 'New novel'],
  manage_project_metadata: ['小说信息', 'Novel details'],
  manage_assets: ['资产', 'Assets'],
  manage_asset_relationship: ['关系', 'Relationships'],
  manage_plotlines: ['情节线', 'Plotlines'],
  manage_outline_nodes: ['大纲', 'Outline'],
  manage_chapter_plans: ['章节计划', 'Chapter plans'],
  prepare_chapter_sync: ['故事记录', 'Story record'],
  stage_chapter_story_change: ['故事记录', 'Story record'],
  sync_chapter_story: ['故事记录', 'Story record'],
  prepare_template_plan: ['建书方案', 'Novel plan'],
  write_deconstruction_report: ['研究报告', 'Research report'],
  authorize_research_template: ['创作模板', 'Writing template'],
  manage_template: ['创作模板', 'Writing template'],
  manage_template_components: ['创作模板', 'Writing template'],
  spawn_subagent: ['子智能体', 'Subagent'],
  message_subagent: ['子智能体', 'Subagent'],
  manage_memory: ['记忆', 'Memories'],
}

/**
 * Counts different labels in one line, not calls: twenty edits of one kind take up one place.
 */
const MAX_LABELS = 8

/** The last word of a run that has spent its budget and whose model says nothing. */
export async function endWithReceipts(database: LocalDatabase, runId: string): Promise<RunEnd> {
  const finalText = database.read((db) => {
    const language = assistantRuntimeLanguage(readRunTurnContext(db, runId)?.language ?? '')
    return buildRunReceiptSummary(db, requireRun(db, runId).sessionId, runId, language)
  })
  // Reading is over by now; the number is allocated in a write transaction of its own, before the
  // piece that carries it is pushed.
  const stepSequence = await database.writeTransaction((db) => allocateRunStepSequence(db, runId))
  const piece = { kind: 'text', phase: 'final', segmentId: 'receipts', text: finalText } as const
  await createRunPieces(database, runId).push({ ...piece, stepSequence })
  // Ends as `completed` although the budget is spent. The text is the same one that was just
  // stored as a piece.
  return { terminalKind: 'completed', finalText }
}

/** Tells only what the records prove of a run's writes. */
export function buildRunReceiptSummary(
  connection: Connection,
  sessionId: string,
  runId: string,
  language: NarrativeLanguage,
): string {
  const snapshot = loadTranscriptSnapshot(connection, sessionId, { runId })
  // Pending texts can be left out, as only tool steps are looked at. Calls without an effect
  // class, reads, and the listed external reads drop out, because the message is about writes.
  const calls = compileTranscript({ ...snapshot, pendingTexts: [] })
    .flatMap((item) => (item.kind === 'tool_step' ? item.calls : []))
    .filter(
      ({ effectClass, toolName }) =>
        effectClass !== null && effectClass !== 'read_only' && !SAFE_EXTERNAL_READS.includes(toolName),
    )
    .map((call) => ({
      call,
      bucket: bucketOf(call, snapshot.receiptInstanceIds),
      draft: draftTarget(call.toolName, asObject(call.result) ?? {}),
    }))
  // Drafts that were saved for good or thrown away. If one call leaves `document:a` as a draft and
  // another commits it, the path is listed under `saved` and no longer under `draft`. A discarding
  // call that has a receipt is itself listed under `local`, since `writtenTo` has no case for that
  // status.
  const finished = new Set(
    calls.flatMap(({ call, bucket, draft }) =>
      draft && (bucket === 'saved' || asObject(call.result)?.status === 'discarded') ? draft : [],
    ),
  )
  const { opening, closing, buckets } = COPY[language]
  // A bucket without labels gives no line, so a run without writes gets just the opening and the
  // closing.
  const lines = (Object.keys(buckets) as Bucket[]).flatMap((name) => {
    const labels = calls
      .filter(({ bucket, draft }) => bucket === name && !(name === 'draft' && draft && finished.has(draft)))
      .map(({ call }) => labelOf(call, language))
    return labels.length ? `- ${buckets[name]}：${counted(labels, language)}。` : []
  })
  // Without the empty line it would belong to the last point of the list.
  return [opening, ...lines, '', closing].join('\n')
}

/**
 * A receipt proves a local write, and the result then tells what kind it was. Without one, two
 * verdicts prove that nothing was written; everything else stays uncertain. A write that isn't
 * local can't get past `uncertain` this way, even if its verdict is a success.
 */
function bucketOf(
  { instanceId, toolName, effectClass, verdict, result }: NeutralToolCall,
  receipts: ReadonlySet<string>,
): Bucket {
  if (effectClass === 'local_write' && receipts.has(instanceId))
    return writtenTo(toolName, asObject(result) ?? {})
  const { category } = verdict
  return category === 'not_started' || category === 'failed_before_commit' ? 'notWritten' : 'uncertain'
}

/**
 * Called for writes with a receipt, so the question is how far the write has got, not whether it
 * happened. A status that no case names ends as `local`, which claims a write but not its scope.
 */
function writtenTo(toolName: string, { status, draftId, revision }: Fields): Bucket {
  if (toolName === 'prepare_template_plan' || status === 'pending_author') return 'review'
  // A committed report that carries a revision number still counts as a draft; its `published`
  // status is what makes it saved.
  const isReport = toolName === 'write_deconstruction_report' && typeof revision === 'number'
  if (status === 'staged' || status === 'draft' || status === 'editing') return 'draft'
  // Saved with a `draftId` means that the draft was saved. Without one, `saved` matches nothing
  // below and falls through to `local`.
  if (status === 'saved' && typeof draftId === 'string') return 'draft'
  if (status === 'committed') return isReport ? 'draft' : 'saved'
  if (status === 'published') return 'saved'
  return status === 'ready_for_review' ? 'review' : 'local'
}

/** Names the draft that a result is about, so that its later publication is not listed beside it. */
function draftTarget(toolName: string, { taskId, draftPath, draftId }: Fields): string | undefined {
  // The prefixes keep the three kinds of ids apart in one set, so a task and a template draft with
  // the same id don't hide each other.
  if (toolName === 'write_deconstruction_report' && typeof taskId === 'string') return `research:${taskId}`
  if (typeof draftPath === 'string') return `document:${draftPath}`
  const isTemplate = toolName === 'manage_template' || toolName === 'manage_template_components'
  return isTemplate && typeof draftId === 'string' ? `template:${draftId}` : undefined
}

function labelOf({ toolName, result }: NeutralToolCall, language: NarrativeLanguage): string {
  // The kind in the result is more exact than the tool: `edit_document` with the kind
  // `chapter-outline` reads "Outline", not "Document edit". Without a kind, the lookup finds
  // nothing and the tool's name decides.
  const known = LABELS[String(asObject(result)?.kind)] ?? LABELS[toolName]
  if (known) return known[language === 'zh-CN' ? 0 : 1]
  // An unlisted tool is shown by name if that is 1 to 80 lower-case letters or underscores. Any
  // other name, such as one with a digit, becomes the general word.
  return /^[a-z_]{1,80}$/.test(toolName) ? toolName : COPY[language].other
}

function counted(labels: readonly string[], language: NarrativeLanguage): string {
  const copy = COPY[language]
  // A map keeps the order of insertion, so labels stand in the order of their first call. Outline,
  // Chapter text, Outline becomes "Outline ×2, Chapter text ×1".
  const counts = new Map<string, number>()
  for (const label of labels) counts.set(label, (counts.get(label) ?? 0) + 1)
  const shown = [...counts].slice(0, MAX_LABELS).map(([label, count]) => copy.counted(label, count))
  // With nine different labels, eight are shown and the ending says that there are more.
  return shown.join(copy.separator) + (counts.size > MAX_LABELS ? copy.more : '')
}
