/*
 * Two views of calls that concern helpers. One takes the helper ids out of a call's result, looks
 * them up among the session's helpers and draws a line for each one found, so the lines follow the
 * helpers' present state and not the stored result. The other is the approval card shown before a
 * helper is sent out, with the chapter and the brief it would get.
 */
import { ShieldCheck } from 'lucide-react'
import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../shared/json.ts'
import { Icon } from '../../kit/index.ts'
import { TextAroundName, useTranslation } from '../../shell/index.ts'
import { HelperLine } from '../helpers/helper-line.tsx'
import { useHelpers } from '../helpers/use-helpers.ts'
import type { ApprovalCardProps } from './approval/approval-card.tsx'
import { ApprovalFrame } from './approval/approval-frame.tsx'
import { DecidedApproval } from './approval/decided-approval.tsx'
import { targetOf } from './approval/target.ts'
import { useRunIdentity } from './decisions/run-context.ts'
import { GenericToolRenderer } from './generic-tool.tsx'
import { useNovelLanguage } from './novel-language.tsx'
import { recordsOf, textOf } from './result.ts'
import { ToolDisclosure } from './tool-disclosure.tsx'

/** The helpers that a call has sent out, waited for or written to, as they stand now. */
export function HelperToolRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const { sessionId } = useRunIdentity()
  const { subagentId, results } = parsedRecord(item.resultPreview)
  // Some results name one helper in `subagentId`, others carry a list in `results`; both end up in
  // one list, and anything that is not a string is dropped.
  const ids = [subagentId, ...recordsOf(results).map(({ id }) => id)].filter((id) => typeof id === 'string')
  // The lookup is asked for only when there are ids, and counts as empty until it has an answer.
  const helpers = useHelpers(sessionId, ids.length > 0)?.filter(({ id }) => ids.includes(id)) ?? []
  const [first] = helpers
  // A spawned helper needs no row around it; its own line stands for the call.
  if (item.toolName === 'spawn_subagent' && first) return <HelperLine helper={first} />
  // No helper was found for a call that the author was asked about, so the decision is shown. This
  // has to precede the generic card, which would otherwise take these calls too.
  if (item.interaction && !first) return <DecidedApproval item={item} />
  if (!first) return <GenericToolRenderer item={item} />
  // The text in the call's arguments is quoted as the note, if there is one. The count in the
  // label is of helpers found: of three ids with two known, it says 2.
  const words = textOf(parsedRecord(item.argsText).content)
  return (
    <ToolDisclosure
      item={item}
      label={results ? t('ai.assistant.subagent.waitCollected', { count: helpers.length }) : undefined}
      note={words && t('ai.assistant.quoted', { text: words })}
    >
      <div className="mt-2 flex flex-col gap-2 ps-5">
        {helpers.map((helper) => (
          <HelperLine key={helper.id} helper={helper} />
        ))}
      </div>
    </ToolDisclosure>
  )
}

/** Whether a helper may write a chapter: it does so without asking again. */
export function HelperApproval({ children, ...card }: ApprovalCardProps) {
  const { t } = useTranslation()
  const lang = useNovelLanguage()
  // Without a chapter in the target there is nothing to show the author, so `canApprove` is false
  // and the body, brief included, stays out.
  const chapter = targetOf(card.interaction).helper?.chapter
  const brief = textOf(parsedRecord(card.item.argsText).instructions)
  return (
    <ApprovalFrame
      {...card}
      title={t('ai.assistant.subagent.spawnTitle', { number: chapter?.number ?? '' })}
      canApprove={chapter !== undefined}
      change={
        chapter && (
          <>
            <dl className="grid grid-cols-[minmax(3rem,auto)_1fr] gap-x-4 gap-y-1">
              <dt className="text-(--color-text-secondary)">{t('ai.assistant.subagent.chapterField')}</dt>
              <dd className="min-w-0 wrap-anywhere">
                <TextAroundName
                  text={t(
                    chapter.hasText ? 'ai.assistant.subagent.hasText' : 'ai.assistant.subagent.hasNoText',
                  )}
                  lang={lang}
                >
                  {chapter.title}
                </TextAroundName>
              </dd>
              <dt className="text-(--color-text-secondary)">{t('ai.assistant.subagent.briefField')}</dt>
              <dd className="max-h-[30vh] min-w-0 overflow-y-auto wrap-anywhere whitespace-pre-wrap">
                {brief}
              </dd>
            </dl>
            <p className="flex items-start gap-2 text-(length:--text-supporting-size) text-(--color-text-secondary)">
              <Icon icon={ShieldCheck} size="sm" className="mt-0.5 shrink-0" />
              {t('ai.assistant.subagent.mayWrite')}
            </p>
          </>
        )
      }
      controls={children}
    />
  )
}
