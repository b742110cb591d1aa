/*
 * Shows a web fetch from its start to its outcome. Failure, an empty result and interruption are
 * settled first, each with a single note. Until the result lists pages, FetchProgress draws what
 * the progress store has heard; after that the pages of the result take its place. Addresses in
 * the result become links only by way of safeSource, while those in progress rows are shown as
 * plain host names.
 */
import { Globe } from 'lucide-react'
import type { ReactNode } from 'react'
import type { FetchStage, WebFetchRow } from '../../../../shared/assistant/custom-events.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { cutText } from '../../../../shared/text/index.ts'
import { Icon } from '../../../kit/index.ts'
import { cn, type MessageKey, useTranslation } from '../../../shell/index.ts'
import { useWebFetchProgress } from '../../runs/fetch-progress.ts'
import { toolLabelKey } from '../registry.ts'
import { hasFailed, recordsOf, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { hostOf, safeSource, SourceLink } from './source-link.tsx'

const HOST_CHARS = 60
/**
 * Stages after which a page is counted as finished, whether or not it was read: success, error and
 * fetching together give 2 / 3.
 */
const FINISHED: readonly FetchStage[] = ['success', 'error', 'cancelled']
/**
 * Looked up by the trimmed code from the result. A code that is not listed, such as too-large, and
 * a missing one both end at FAILED.
 */
const REASONS: Readonly<Record<string, MessageKey>> = {
  aborted: 'ai.assistant.tool.webFetch.errorAborted',
  timeout: 'ai.assistant.tool.webFetch.errorTimeout',
  'blocked-url': 'ai.assistant.tool.webFetch.errorBlocked',
  'unsupported-binary': 'ai.assistant.tool.webFetch.errorUnsupported',
  network: 'ai.assistant.tool.webFetch.errorNetwork',
}
const FAILED = 'ai.assistant.webSource.failed'

/** Why a page was not read, in the author's words. What the tool itself has said is meant for the model. */
const reasonKeyOf = ({ code, errorCode }: Record<string, unknown>): MessageKey =>
  REASONS[textOf(code ?? errorCode)?.trim() ?? ''] ?? FAILED

/** The pages that the assistant reads, each with its progress, and then whether it was read. */
export function WebFetchToolRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  // Progress is filed under the instance id where the call has one, otherwise under its call id.
  const progress = useWebFetchProgress(({ entries }) => entries.get(item.toolInstanceId ?? item.toolCallId))
  const name = t(toolLabelKey(item.toolName))
  const result = parsedRecord(item.resultPreview)
  const pages = recordsOf(result.pages)
  // A result can carry an error code though the call's state tells of no failure, so both are
  // asked.
  const isFailed = hasFailed(item) || Boolean(result.code ?? result.errorCode)
  // Has to come before the check for missing pages below, which would draw a completed call
  // without pages as one still in progress.
  if (isFailed || (item.state === 'completed' && !pages.length))
    return (
      <ToolDisclosure item={item} hasFailed={isFailed}>
        <Note>{t(isFailed ? reasonKeyOf(result) : 'ai.assistant.tool.empty')}</Note>
      </ToolDisclosure>
    )
  // Without this an interrupted call with no pages would go on to FetchProgress and look as if it
  // were still reading.
  if (item.state === 'interrupted')
    return (
      <ToolDisclosure item={item}>
        <Note>{t('ai.assistant.tool.webFetch.errorAborted')}</Note>
      </ToolDisclosure>
    )
  // When the store has no entry for the call, the empty list leaves just the row with its label.
  if (!pages.length) return <FetchProgress item={item} name={name} rows={progress ?? []} />
  // Any other status, or none, counts as not read. One page read out of three is enough to keep
  // the whole call from being marked as failed; hasFailed is then undefined, which leaves the
  // judgement to the call's state.
  const isRead = ({ status }: Record<string, unknown>) => status === 'success'
  return (
    <ToolDisclosure
      item={item}
      label={`${name} · ${t('ai.assistant.tool.webFetch.pageCount', { count: pages.length })}`}
      hasFailed={pages.some(isRead) ? undefined : true}
    >
      <ol className="mt-2 flex flex-col gap-2 ps-5">
        {pages.map((page, index) => {
          const url = safeSource(page.url, page.requestedUrl, page.source)
          return (
            <li key={index}>
              <div className="flex items-center gap-2">
                <Icon icon={Globe} size="sm" className="shrink-0" />
                <span className="min-w-0 grow">
                  {url ? (
                    <SourceLink url={url}>{`${index + 1}. ${hostOf(url)}`}</SourceLink>
                  ) : (
                    `${name} ${index + 1}`
                  )}
                </span>
                <Outcome isError={!isRead(page)}>
                  {t(isRead(page) ? 'reportReader.fetch.success' : FAILED)}
                </Outcome>
              </div>
              {!isRead(page) && <p className="text-(--color-text-secondary)">{t(reasonKeyOf(page))}</p>}
            </li>
          )
        })}
      </ol>
    </ToolDisclosure>
  )
}

interface FetchProgressProps {
  item: ToolItem
  /**
   * Already translated; it also stands in for a row whose address has no host.
   */
  name: string
  rows: readonly WebFetchRow[]
}

/**
 * Draws from two sources: the host in the label comes from the call's arguments, so it can stand
 * there before any progress is heard, while the rows and their count come from the store.
 */
function FetchProgress({ item, name, rows }: FetchProgressProps) {
  const { t } = useTranslation()
  // Brings three forms to one: a list of addresses, a single address and none at all. Wrapped and
  // flattened, ['a', 'b'] and 'a' both give 'a' as the first, and a missing value gives undefined.
  const [first] = [parsedRecord(item.argsText).urls].flat()
  const host = cutText(hostOf(textOf(first)), HOST_CHARS)
  const finished = rows.filter(({ stage }) => FINISHED.includes(stage)).length
  return (
    <ToolDisclosure
      item={item}
      label={[name, host].filter(Boolean).join(' · ')}
      trailing={
        rows.length > 0 && <span className="shrink-0 tabular-nums">{`${finished} / ${rows.length}`}</span>
      }
    >
      {rows.length > 0 && (
        <ol aria-live="polite" className="mt-2 flex flex-col gap-1 ps-5">
          {rows.map(({ url, stage }, index) => (
            <li key={index} className="flex gap-2">
              <span className="min-w-0 grow truncate">{hostOf(url) || `${name} ${index + 1}`}</span>
              <Outcome isError={stage === 'error'}>{t(`reportReader.fetch.${stage}`)}</Outcome>
            </li>
          ))}
        </ol>
      )}
    </ToolDisclosure>
  )
}

const Note = ({ children }: { children: ReactNode }) => (
  <p className="mt-2 ps-5 text-(--color-text-secondary)">{children}</p>
)

/**
 * Keeps its full width beside an address, so in a narrow row the address is cut and not the
 * outcome.
 */
const Outcome = ({ isError, children }: { isError: boolean; children: ReactNode }) => (
  <span className={cn('shrink-0', isError ? 'text-(--color-text-error)' : 'text-(--color-text-secondary)')}>
    {children}
  </span>
)
