import type { ChangedField, ChangedThing, WorldChange } from '../../../../shared/assistant/index.ts'
import { ASSET_TYPES } from '../../../../shared/story/index.ts'
import { Icon } from '../../../kit/index.ts'
import { assetTypeIcons, assetTypeLabelKeys, cn, ProseDiff, useTranslation } from '../../../shell/index.ts'
import { useNovelLanguage } from '../novel-language.tsx'
import { ChangeNotes } from './change-notes.tsx'
import { fieldLabelKey, fieldValue } from './change-texts.ts'

/** With more, only what has changed is worth reading. */
const SHORT_TEXT = 160

/** What a change does to each thing that it touches, and what follows from it. */
export function ChangeContent({ change: { things, notes = [] } }: { change: WorldChange }) {
  const hasContent = things.length > 1 || things.some(({ fields }) => fields.length > 0)
  return (
    <>
      {hasContent && (
        <div className="flex max-h-[min(48vh,420px)] flex-col gap-3 overflow-y-auto">
          {things.map((thing, index) => (
            // Two chapters may have one title.
            <Thing key={`${index}:${thing.name}`} thing={thing} isAlone={things.length === 1} />
          ))}
        </div>
      )}
      {notes.length > 0 && (
        <div className="flex flex-col gap-1">
          <ChangeNotes notes={notes} />
        </div>
      )}
    </>
  )
}

function Thing({ thing: { kind, name, fields }, isAlone }: { thing: ChangedThing; isAlone: boolean }) {
  const { t } = useTranslation()
  const lang = useNovelLanguage()
  const type = ASSET_TYPES.find((known) => known === kind)
  return (
    <section className="flex flex-col gap-1">
      {(!isAlone || type) && (
        <h3 className="flex items-center gap-1.5 font-normal">
          {type && <Icon icon={assetTypeIcons[type]} size="sm" color="secondary" className="shrink-0" />}
          {!isAlone && (
            <span
              lang={lang}
              className="manuscript text-(length:--text-body-size) font-semibold wrap-anywhere"
            >
              {name}
            </span>
          )}
          {type && (
            <span className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
              {t(assetTypeLabelKeys[type])}
            </span>
          )}
        </h3>
      )}
      {fields.length > 0 && (
        <dl className="flex flex-col gap-2">
          {fields.map((field) => (
            <div key={field.field}>
              <dt
                className={cn(
                  'text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)',
                  // Below the title of a chapter everybody knows it for what it is.
                  field.field === 'outline' && !isAlone && 'sr-only',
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
      )}
    </section>
  )
}

function Value({ field, before = '', after = '', lang }: ChangedField & { lang: string | undefined }) {
  const { t } = useTranslation()
  if (before && after && Math.max(before.length, after.length) > SHORT_TEXT)
    return <ProseDiff before={before} after={after} lang={lang} />
  return (
    <>
      {before && before !== after && (
        <del className="me-2 text-(--color-text-secondary)">{fieldValue(t, field, before)}</del>
      )}
      {fieldValue(t, field, after)}
    </>
  )
}
