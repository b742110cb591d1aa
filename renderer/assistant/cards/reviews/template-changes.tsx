/*
 * Lists the parts of a template that a change touches, one row each in a scrollable list. A part's
 * path gives the row both its key and its translated label, and ProseDiff shows the text before
 * against the text after. Rows stand in the order of parts, and paths have to differ, since ['a',
 * 'b'] and ['a.b'] would give the same key.
 */
import type { ChangedPart } from '../../../../shared/assistant/index.ts'
import { ProseDiff, useTranslation } from '../../../shell/index.ts'
import { templateReferenceLabel } from '../../../templates/index.ts'

/** What a change does to a template, field by field. */
export function TemplateChanges({ parts }: { parts: readonly ChangedPart[] }) {
  const { t } = useTranslation()
  return (
    <dl
      // It scrolls with the arrow keys.
      tabIndex={0}
      className="flex max-h-[min(48vh,420px)] flex-col gap-2 overflow-y-auto"
    >
      {parts.map(({ path, before, after }) => (
        <div key={path.join('.')}>
          <dt className="text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
            {templateReferenceLabel(path, t)}
          </dt>
          <dd className="min-w-0 wrap-anywhere whitespace-pre-line">
            <ProseDiff before={before} after={after} />
          </dd>
        </div>
      ))}
    </dl>
  )
}
