import type { ChangedField, ChangedThing } from '../../../../shared/assistant/index.ts'
import { cn, ProseDiff, useTranslation } from '../../../shell/index.ts'
import { SkillMarkdown } from '../../../skills/index.ts'
import { useNovelLanguage } from '../novel-language.tsx'
import { fieldLabelKey, fieldValue } from './change-texts.ts'

/** With more, only what has changed is worth reading. */
const SHORT_TEXT = 160

/** Below the title of a chapter everybody knows them for what they are. */
const SPEAKS_FOR_ITSELF = new Set<string>(['outline', 'story'])

/** A card shows all references of a skill under its text. */
const standsBelow = () => {}

interface FieldListProps {
  /** Of the thing to which they belong. */
  kind?: ChangedThing['kind']
  fields: readonly ChangedField[]
  isTitled: boolean
}

/** What something says, field by field, and what it said before. */
export function FieldList({ kind, fields, isTitled }: FieldListProps) {
  const { t } = useTranslation()
  const lang = useNovelLanguage()
  if (!fields.length) return null
  return (
    <dl className="flex flex-col gap-2">
      {fields.map((field) => (
        <div key={field.field}>
          <dt
            className={cn(
              'text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)',
              isTitled && SPEAKS_FOR_ITSELF.has(field.field) && 'sr-only',
            )}
          >
            {t(fieldLabelKey(kind, field.field))}
          </dt>
          <dd lang={lang} className="min-w-0 wrap-anywhere whitespace-pre-line">
            <Value {...field} lang={lang} />
          </dd>
        </div>
      ))}
    </dl>
  )
}

function Value({ field, before = '', after = '', lang }: ChangedField & { lang: string | undefined }) {
  const { t } = useTranslation()
  if (before && after && Math.max(before.length, after.length) > SHORT_TEXT)
    return <ProseDiff before={before} after={after} lang={lang} />
  if (!before && !after)
    return <span className="text-(--color-text-secondary)">{t('ai.assistant.change.emptied')}</span>
  if (field === 'body' && !before)
    return (
      <div className="whitespace-normal">
        <SkillMarkdown content={after} onOpenReference={standsBelow} />
      </div>
    )
  return (
    <>
      {before && before !== after && (
        <del className="me-2 text-(--color-text-secondary)">{fieldValue(t, field, before)}</del>
      )}
      {fieldValue(t, field, after)}
    </>
  )
}
