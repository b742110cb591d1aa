/*
 * Draws one reference as a list item whose button asks the parent to open or close it. The open
 * state lives with the parent, which can thus keep several rows in step. The description shows
 * only while the row is closed, and the optional action sits outside the button, so pressing it
 * does not toggle the row.
 */
import { ChevronRight, FileText } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import type { SkillReferenceText } from '../../shared/skills/index.ts'
import { Icon } from '../kit/index.ts'
import { cn, useTranslation } from '../shell/index.ts'

interface ReferenceDisclosureProps {
  reference: SkillReferenceText
  isOpen: boolean
  onToggle: () => void
  /** Beside the name. */
  action?: ReactNode
  /**
   * Rendered only while the row is open, so state held inside is lost on closing.
   */
  children: ReactNode
}

/** A reference as one row: its name and when it is read; opened, what it holds. */
export function ReferenceDisclosure({
  reference,
  isOpen,
  onToggle,
  action,
  children,
}: ReferenceDisclosureProps) {
  const { t } = useTranslation()
  // Ties the button to the opened content; the button names this id only while that element
  // exists.
  const id = useId()
  // A name of nothing but spaces counts as missing and gives way to the translated placeholder.
  const name = reference.name.trim() || t('settings.skills.references.untitled')
  const description = reference.description.trim()
  return (
    <li className="border-t border-(--color-border)">
      <div className="flex min-h-9 items-center gap-1">
        <button
          type="button"
          aria-expanded={isOpen}
          aria-controls={isOpen ? id : undefined}
          className="flex h-9 min-w-0 items-center gap-1.5 rounded-(--radius-inner) text-start -outline-offset-2"
          onClick={onToggle}
        >
          <Icon
            icon={ChevronRight}
            size="sm"
            color="secondary"
            className={cn('shrink-0 transition-transform duration-(--duration-fast)', isOpen && 'rotate-90')}
          />
          <Icon icon={FileText} color="secondary" className="shrink-0" />
          <span className="truncate font-(family-name:--font-family-code)">{name}</span>
        </button>
        <span className="min-w-0 flex-1 truncate text-(length:--text-supporting-size) text-(--color-text-secondary)">
          {!isOpen && description && `— ${description}`}
        </span>
        {action}
      </div>
      {isOpen && (
        <div id={id} className="pt-1 pb-4 ps-5">
          {children}
        </div>
      )}
    </li>
  )
}
