/*
 * Offers the ways to go on from a report as a split button, with one main action and a menu for
 * the others. Some entries start a fresh global conversation in the assistant, with a prepared
 * text and a reference to the report. Improving a novel opens a dialog instead, and a template of
 * the report leads to its place among the templates. Nothing is sent from here.
 */
import { useNavigate } from '@tanstack/react-router'
import { ArrowUpRight, ChevronDown, Layers, MessageCircle, PenLine, WandSparkles } from 'lucide-react'
import { useState } from 'react'
import type { ResearchReport } from '../../../../../shared/research/index.ts'
import { useAiAssistantStore } from '../../../../assistant/index.ts'
import { Button, DropdownMenu } from '../../../../kit/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { referenceTo } from './reference-to.ts'
import { ReportProjectDialog } from './report-project-dialog.tsx'

type ReportInUse = Pick<ResearchReport, 'id' | 'title' | 'templates' | 'origin'>

/** What can be made of a report. Each way prepares a message, which its author sends. */
export function ReportActions({ report }: { report: ReportInUse }) {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const [isImproving, setImproving] = useState(false)
  const begin = (text: string) => {
    // The store is read at the click, so this component does not follow its changes. The order
    // counts: the global draft is requested before the text is handed over, so that the text is
    // meant for a new conversation and not for the one mounted last. The page opens when both are
    // done.
    const { requestNewDraft, openAssistantWithComposerPrefill } = useAiAssistantStore.getState()
    requestNewDraft({ scopeType: 'global' })
    openAssistantWithComposerPrefill(text, { references: [referenceTo(report)] })
    void navigate({ to: '/ai-assistant' })
  }
  return (
    <div role="group" aria-label={t('reportReader.useReport')} className="split-button">
      <Button
        variant="primary"
        size="sm"
        icon={PenLine}
        label={t('reportReader.createNovel')}
        onClick={() => begin(`/create-novel ${t('reportReader.createPrompt')}`)}
      />
      <DropdownMenu
        hasChevron={false}
        alignment="end"
        button={{
          variant: 'primary',
          size: 'sm',
          isIconOnly: true,
          icon: ChevronDown,
          label: t('reportReader.moreWays'),
        }}
        items={[
          {
            label: t('reportReader.improveNovel'),
            icon: WandSparkles,
            onClick: () => setImproving(true),
          },
          // An official one has its template with it.
          ...(report.origin === 'official'
            ? []
            : [
                {
                  label: t('reportReader.extractTemplate'),
                  icon: Layers,
                  // The space at the end keeps what the author types next apart from the command.
                  onClick: () => begin('/extract-template '),
                },
              ]),
          {
            label: t('researchReferences.discuss'),
            icon: MessageCircle,
            onClick: () => begin(t('researchReferences.discussPrompt')),
          },
          ...report.templates.map((template) => ({
            id: template.id,
            label: template.title,
            icon: ArrowUpRight,
            // The id of the template travels in the search part of the route, so the view it leads
            // to can tell which one was chosen.
            onClick: () =>
              void navigate({ to: '/references', search: { view: 'templates', template: template.id } }),
          })),
        ]}
      />
      {isImproving && <ReportProjectDialog report={report} onClose={() => setImproving(false)} />}
    </div>
  )
}
