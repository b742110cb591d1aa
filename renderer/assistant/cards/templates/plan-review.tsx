/*
 * Shows a novel planned from a template and lets the user confirm or cancel it. A call's result
 * only says which revision it saved; the plan itself is read anew, and the two revisions are
 * compared. If they match and the plan wasn't cancelled, the call gets the full card with the
 * decision, otherwise a single line that can unfold the plan as it was. Once the plan has a
 * projectId, the card offers to open that novel instead.
 */
import { Check, X } from 'lucide-react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import type { TemplatePlan } from '../../../../shared/templates/index.ts'
import { Button } from '../../../kit/index.ts'
import {
  genreOptions,
  PROJECT_LANGUAGE_OPTIONS,
  quillVane,
  StatusMessage,
  useAction,
  useProjectNavigation,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { ContentRows } from '../../../templates/index.ts'
import { useAiAssistantStore } from '../../assistant-store.ts'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { textOf } from '../result.ts'
import { ToolCard } from '../tool-card.tsx'
import { ToolDisclosure } from '../tool-disclosure.tsx'

/**
 * Application and session say which plan it is, the revision which state of it. The hash is
 * optional: without it the line of an older plan has nothing to unfold.
 */
interface PlanIdentity {
  applicationId: string
  sessionId: string
  revision: number
  hash?: string
}

/** Which revision of which plan a call has saved; undefined when it has only looked, or failed. */
function identityOf({ resultPreview }: ToolItem): PlanIdentity | undefined {
  const { ok, details } = parsedRecord(resultPreview)
  const { applicationId, sessionId, revision, hash } = (details ?? {}) as Record<string, unknown>
  // Only an explicit false for ok rules a result out. All three fields are checked by type, so a
  // revision of 0 is accepted while a revision given as text is not.
  const isWhole =
    ok !== false &&
    typeof applicationId === 'string' &&
    typeof sessionId === 'string' &&
    typeof revision === 'number'
  return isWhole
    ? { applicationId, sessionId, revision, hash: typeof hash === 'string' ? hash : undefined }
    : undefined
}

/** A novel that the assistant proposes. Only the latest plan of it is a card; what was changed since is a line. */
export function TemplatePlanRenderer({ item }: { item: ToolItem }) {
  // The check sits outside PlanReview, so that its hooks are mounted only where there is a plan to
  // read.
  const identity = identityOf(item)
  return identity ? <PlanReview item={item} identity={identity} /> : <GenericToolRenderer item={item} />
}

function PlanReview({ item, identity }: { item: ToolItem; identity: PlanIdentity }) {
  const { t } = useTranslation()
  // The hash is taken out of place on purpose: the read below asks for the plan as it stands now,
  // not for the one that this call saved.
  const { revision, hash, ...place } = identity
  // The key has no revision in it, so calls that saved revisions of the same application ask under
  // the same key.
  const {
    value: plan,
    error,
    refresh,
  } = useRead(`template-plan:${place.applicationId}`, () => quillVane.getTemplatePlan(place), {
    shows: ['templates', 'novels'],
  })
  // After revision 2 and then 3 were saved, the plan read has revision 3: the call that saved 3
  // becomes the card, the one that saved 2 a line marked as having a later plan.
  if (plan?.revision === revision && plan.status !== 'cancelled') return <PlanCard plan={plan} />
  // The title in the call's own result fills in while the plan is loading or could not be loaded.
  const title = plan?.title ?? textOf(parsedRecord(item.resultPreview).title)
  // Comparing revisions is enough here, since a matching plan that wasn't cancelled has already
  // returned above. Without a plan this is false, and the line says nothing about its status.
  const isCancelled = plan?.revision === revision
  return (
    <ToolDisclosure
      item={item}
      hasStage={false}
      sign={isCancelled ? { icon: X, color: 'secondary' } : undefined}
      label={
        <>
          {t('templates.plan.title')} <span className="manuscript">{title}</span>
          {plan !== undefined && ` · ${t(isCancelled ? 'templates.plan.cancelled' : 'templates.plan.later')}`}
        </>
      }
      note={
        error && !plan ? (
          <StatusMessage
            tone="error"
            action={
              <Button variant="ghost" size="sm" label={t('common.retry')} onClick={() => void refresh()} />
            }
          >
            {t('templates.plan.loadFailed')}
          </StatusMessage>
        ) : undefined
      }
    >
      {plan && hash !== undefined && <PlanAsItWas {...place} hash={hash} />}
    </ToolDisclosure>
  )
}

/** What the assistant had proposed then. */
function PlanAsItWas(place: { applicationId: string; sessionId: string; hash: string }) {
  // The hash is part of the key, so this read stays separate from that of the current plan.
  // Nothing is drawn until it has a value.
  const { value: plan } = useRead(`template-plan:${place.applicationId}:${place.hash}`, () =>
    quillVane.getTemplatePlan(place),
  )
  return plan ? <ContentRows structure={plan.structure} language={plan.language} /> : null
}

function PlanCard({ plan }: { plan: TemplatePlan }) {
  const { t } = useTranslation()
  const { applicationId, sessionId, revision, hash, title, language, structure, changes, projectId } = plan
  // Sends the revision and hash of the plan on display, so that the decision names exactly what
  // the user has seen. The card keeps no record of the outcome itself; its status and projectId
  // come from the plan that PlanReview reads.
  const decide = (decision: 'confirm' | 'cancel') =>
    quillVane.decideTemplatePlan({ applicationId, sessionId, revision, hash, decision })
  const confirm = useAction(() => decide('confirm'), 'templates.plan.failed')
  const cancel = useAction(() => decide('cancel'), 'templates.plan.cancelFailed')
  // Either decision blocks both buttons, so confirm and cancel can't be started side by side from
  // here.
  const isPending = confirm.isPending || cancel.isPending
  // One message has room for one error, and that of confirming goes first.
  const failure = confirm.error ?? cancel.error
  // A genre that isn't among the options has no label and is dropped from the facts below, as is
  // an unknown language.
  const genreKey = genreOptions.find(({ value }) => value === plan.genre)?.labelKey
  const facts = [
    genreKey && t(genreKey),
    PROJECT_LANGUAGE_OPTIONS.find(({ value }) => value === language)?.label,
  ]
  // The waiting mark and the hint above the title depend on the status, but the buttons depend on
  // projectId alone: they stay until there is a novel to open.
  return (
    <ToolCard label={`${t('templates.plan.title')}: ${title}`} isWaiting={plan.status === 'ready_for_review'}>
      <header>
        {plan.status === 'ready_for_review' && (
          <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
            {t('templates.plan.beforeCreate')}
          </p>
        )}
        <p className="flex flex-wrap items-baseline gap-x-3">
          <span lang={language} className="manuscript text-[17px] leading-6 font-semibold wrap-anywhere">
            {title}
          </span>
          <span className="text-(length:--text-supporting-size) font-normal text-(--color-text-secondary)">
            {facts.filter(Boolean).join(' · ')}
          </span>
        </p>
        {structure.summary && (
          <p lang={language} className="wrap-anywhere whitespace-pre-line">
            {structure.summary}
          </p>
        )}
      </header>
      {changes.length > 0 && (
        <section className="rounded-(--radius-inner) bg-(--color-background-muted) px-3 py-2">
          <p className="text-(length:--text-supporting-size) font-normal text-(--color-text-secondary)">
            {t('templates.plan.changes')}
          </p>
          <ul className="list-disc ps-4 wrap-anywhere">
            {changes.map((change) => (
              <li key={change}>{change}</li>
            ))}
          </ul>
        </section>
      )}
      <ContentRows structure={structure} language={language} />
      {failure && <StatusMessage tone="error">{failure}</StatusMessage>}
      {projectId ? (
        <OpenNovel projectId={projectId} />
      ) : (
        <footer className="flex flex-wrap items-center gap-2">
          <Button
            variant="primary"
            size="sm"
            label={t('templates.plan.confirm')}
            isLoading={confirm.isPending}
            isDisabled={isPending}
            onClick={() => void confirm.run()}
          />
          <Button
            variant="ghost"
            size="sm"
            label={t('common.cancel')}
            isDisabled={isPending}
            onClick={() => void cancel.run()}
          />
          <p className="ms-auto text-(length:--text-supporting-size) text-(--color-text-secondary)">
            {t('templates.plan.changeHint')}
          </p>
        </footer>
      )}
    </ToolCard>
  )
}

/** The conversation comes along: what is added in it goes into that novel. */
function OpenNovel({ projectId }: { projectId: string }) {
  const { t } = useTranslation()
  const { openProject } = useProjectNavigation()
  return (
    <StatusMessage
      tone="success"
      action={
        <Button
          variant="ghost"
          size="sm"
          icon={Check}
          label={t('dashboard.continue.open')}
          onClick={() => {
            // Read from the store at the click, not through a hook, so the values are current and
            // the component doesn't render again with each change of the store.
            const { mounted, openAssistant, setMounted } = useAiAssistantStore.getState()
            // Notes the new novel on the mounted conversation before the project is opened, and
            // keeps its other fields. With no conversation mounted there is nothing to note, and
            // the novel is opened all the same.
            if (mounted) setMounted({ ...mounted, madeProjectId: projectId })
            openAssistant()
            openProject({ projectId })
          }}
        />
      }
    >
      {t('templates.plan.created')}
    </StatusMessage>
  )
}
