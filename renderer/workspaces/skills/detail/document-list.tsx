/*
 * Lists a skill's documents as a column of buttons, with an optional one to add another. It holds
 * no selection of its own: openId comes from above, and onOpen reports back on click as well as on
 * focus. Moving through the rows by keyboard therefore opens each one on the way.
 */
import { FileText, Plus, TriangleAlert, WandSparkles } from 'lucide-react'
import { Button, Icon, useListFocus } from '../../../kit/index.ts'
import { cn, useTranslation } from '../../../shell/index.ts'
import { MAIN, type SkillDocument } from '../texts/skill-fields.ts'
import { takeFocus } from './take-focus.ts'

interface DocumentListProps {
  documents: readonly SkillDocument[]
  /**
   * Marks the current row, for the styles as well as for assistive technology. An id that matches
   * no document leaves all rows unmarked.
   */
  openId: string
  onOpen: (id: string) => void
  /** The ids of those at which something is left to do. */
  marked?: ReadonlySet<string>
  /**
   * Without it there is no add button, which is how a skill that is only being read uses the list.
   */
  onAdd?: () => void
  /** Whose row takes the keyboard, because what had it is gone. */
  focusId?: string
}

/** The texts of a skill, the main one first. */
export function DocumentList({ documents, openId, onOpen, marked, onAdd, focusId }: DocumentListProps) {
  const { t } = useTranslation()
  // The rows share one Tab stop, and the arrow keys move between them, from the last back to the
  // first. The add button lies outside the list element and so keeps a Tab stop of its own. Since
  // a row opens on focus, the one named by focusId is opened too when it takes the keyboard.
  const { listRef, handleKeyDown, handleFocus } = useListFocus<HTMLUListElement>({
    itemSelector: 'button',
    hasRovingTabIndex: true,
    wrap: true,
    orientation: 'both',
  })
  return (
    <nav aria-label={t('settings.skills.documents.label')} className="min-w-0 overflow-y-auto">
      <ul ref={listRef} onKeyDown={handleKeyDown} onFocus={handleFocus}>
        {documents.map(({ id, name, description }) => {
          // Decides the icon, the typeface and both texts. The main document has fixed texts,
          // whatever its name and description hold. The others show their own, trimmed, and fall
          // back to a placeholder when that leaves nothing: a name of three spaces reads as
          // untitled.
          const isMain = id === MAIN
          return (
            <li key={id}>
              <button
                ref={id === focusId ? takeFocus : undefined}
                type="button"
                aria-current={id === openId ? 'page' : undefined}
                className="group flex w-full items-start gap-2 rounded-(--radius-element) p-2 text-start -outline-offset-2 hover:bg-(--color-overlay-hover) aria-[current]:bg-(--color-accent-muted)"
                onClick={() => onOpen(id)}
                onFocus={() => onOpen(id)}
              >
                <Icon
                  icon={isMain ? WandSparkles : FileText}
                  className="mt-0.5 shrink-0 text-(--color-icon-secondary) group-aria-[current]:text-(--color-icon-accent)"
                />
                <span className="min-w-0 grow">
                  <span
                    className={cn('block wrap-anywhere', !isMain && 'font-(family-name:--font-family-code)')}
                  >
                    {isMain
                      ? t('settings.skills.documents.mainTitle')
                      : name.trim() || t('settings.skills.references.untitled')}
                  </span>
                  <span className="line-clamp-2 text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
                    {isMain
                      ? t('settings.skills.documents.mainDescription')
                      : description.trim() || t('settings.skills.documents.referenceDescriptionMissing')}
                  </span>
                </span>
                {marked?.has(id) && (
                  <Icon icon={TriangleAlert} color="warning" label={t('settings.skills.documents.marked')} />
                )}
              </button>
            </li>
          )
        })}
      </ul>
      {onAdd && (
        <Button
          variant="ghost"
          size="sm"
          icon={Plus}
          label={t('settings.skills.references.addAction')}
          className="mt-1"
          onClick={onAdd}
        />
      )}
    </nav>
  )
}
