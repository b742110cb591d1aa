/*
 * Draws the first view of a template: title, summary and a list of buttons that lead on. It keeps
 * no state. The two fields write by their paths through the editing context, so the page must
 * stand inside its provider, while a button just hands its kind to `onOpenKind` and leaves it to
 * the parent what opens.
 */
import { ChevronRight } from 'lucide-react'
import { Icon } from '../../../kit/index.ts'
import { type MessageKey, useTranslation } from '../../../shell/index.ts'
import type { TemplateDraft } from './draft/parts.ts'
import { TemplateField } from './fields/template-field.tsx'
import type { TemplateKind } from './kinds/kinds.ts'

/**
 * The order here is the order on the page. A kind may stand here only once, since it is also the
 * React key of its row.
 */
const NEXT: readonly [TemplateKind, MessageKey][] = [
  ['asks', 'templates.first.asks'],
  ['assets', 'templates.first.assets'],
  ['course', 'templates.first.course'],
]

/** What a new template is for, while it holds nothing else, and where to go on. */
export function FirstPage({
  draft: { title, structure },
  onOpenKind,
}: {
  draft: TemplateDraft
  onOpenKind: (kind: TemplateKind) => void
}) {
  const { t } = useTranslation()
  return (
    <div className="mx-auto flex max-w-160 flex-col gap-6 pt-6">
      <TemplateField at="title" label={t('templates.field.title')} value={title} />
      <TemplateField
        at="structure.summary"
        label={t('templates.first.summary')}
        hint={t('templates.first.summaryExample')}
        value={structure.summary}
        isMultiline
      />
      <ul className="border-t border-(--color-border)">
        {NEXT.map(([kind, labelKey]) => (
          <li key={kind} className="border-b border-(--color-border)">
            <button
              type="button"
              className="flex min-h-11 w-full items-center justify-between gap-2 rounded-(--radius-element) text-start hover:bg-(--color-overlay-hover)"
              onClick={() => onOpenKind(kind)}
            >
              {t(labelKey)}
              <Icon icon={ChevronRight} color="secondary" />
            </button>
          </li>
        ))}
      </ul>
    </div>
  )
}
