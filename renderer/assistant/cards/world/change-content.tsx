/*
 * Lays out a change as one block for each thing it touches, followed by its notes. ChangeContent
 * picks the things that get a block and leaves out the frame when there is nothing to put in it.
 * Thing then decides how much of a heading its block needs, mostly by whether it was the only
 * thing touched.
 */
import type { ChangedThing, WorldChange } from '../../../../shared/assistant/index.ts'
import { ASSET_TYPES } from '../../../../shared/story/index.ts'
import { Icon } from '../../../kit/index.ts'
import { cn, useTranslation } from '../../../shell/index.ts'
import { assetTypeIcons, assetTypeLabelKeys } from '../../../story/index.ts'
import { useNovelLanguage } from '../novel-language.tsx'
import { ChangeNotes } from './change-notes.tsx'
import { FieldList } from './field-list.tsx'

/**
 * Unless isWhole is set, the things scroll within 48% of the window's height, at most 420px: 384px
 * in a window of 800px, 420px from 875px up. The notes stay below, outside the scrolling part.
 */
interface ChangeContentProps {
  change: WorldChange
  /** It has a page of its own, which scrolls. */
  isWhole?: boolean
}

/** What a change does to each thing that it touches, and what follows from it. */
export function ChangeContent({ change: { things: touched, notes = [] }, isWhole }: ChangeContentProps) {
  // Of a skill only references may change, and the title above names it.
  const things = touched.filter(
    ({ kind, fields }) => kind !== 'skill' || fields.length > 0 || touched.length === 1,
  )
  // A single thing without fields leaves nothing to show. Several are shown even without fields,
  // since their names tell what is touched.
  const hasContent = things.length > 1 || things.some(({ fields }) => fields.length > 0)
  return (
    <>
      {hasContent && (
        <div className={cn('flex flex-col gap-3', !isWhole && 'max-h-[min(48vh,420px)] overflow-y-auto')}>
          {things.map((thing, index) => (
            // Two chapters may have one title.
            <Thing key={`${index}:${thing.name}`} thing={thing} isAlone={touched.length === 1} />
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

/**
 * isAlone counts what was touched before the filter. When a skill without fields is dropped and
 * one reference remains, the reference still shows its name.
 */
function Thing({ thing: { kind, name, fields }, isAlone }: { thing: ChangedThing; isAlone: boolean }) {
  const { t } = useTranslation()
  const lang = useNovelLanguage()
  // Undefined for a kind that is no asset type; such a thing has no icon or type label, and if it
  // is alone, no heading at all.
  const type = ASSET_TYPES.find((known) => known === kind)
  return (
    <section className="flex flex-col gap-1">
      {(!isAlone || type) && (
        <p className="flex items-center gap-1.5 font-normal">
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
        </p>
      )}
      <FieldList kind={kind} fields={fields} isTitled={!isAlone} />
    </section>
  )
}
