import { ChevronRight } from 'lucide-react'
import { createContext, type ReactNode, useContext, useId, useState } from 'react'
import { Icon } from '../../kit/index.ts'
import { cn } from '../../shell/index.ts'

/** Called before something in the transcript opens or closes: what the author looks at must stay where it is. */
export const DisclosureInteractionContext = createContext<() => void>(() => {})

interface DisclosureProps {
  /** What the line says; it also names the button. */
  label: ReactNode
  /** Before the label. While it is absent, the chevron stands there. */
  icon?: ReactNode
  /** Behind the label. */
  trailing?: ReactNode
  defaultOpen?: boolean
  onToggle?: (isOpen: boolean) => void
  /** Beside the line, with something to press of its own. */
  action?: ReactNode
  /** Without any the line can't be pressed. */
  children?: ReactNode
  className?: string
}

/** One quiet line that opens. */
export function Disclosure({
  label,
  icon,
  trailing,
  action,
  defaultOpen = false,
  onToggle,
  children,
  className,
}: DisclosureProps) {
  const beforeChange = useContext(DisclosureInteractionContext)
  const [isOpen, setOpen] = useState(defaultOpen)
  const id = useId()
  const line = 'flex min-w-0 items-center gap-1.5 text-start'
  const words = (
    // What has no room behind the label stands below it.
    <span className="flex min-w-0 flex-wrap items-center gap-x-1.5">
      {label}
      {trailing}
    </span>
  )
  const chevron = (
    <Icon
      icon={ChevronRight}
      size="sm"
      className={cn('shrink-0 transition-transform duration-(--duration-fast)', isOpen && 'rotate-90')}
    />
  )
  return (
    <div className={className}>
      <div className="flex items-center gap-1.5 text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
        {children ? (
          <button
            type="button"
            aria-expanded={isOpen}
            aria-controls={isOpen ? id : undefined}
            className={cn(line, 'rounded-(--radius-inner) hover:text-(--color-text-primary)')}
            onClick={() => {
              beforeChange()
              setOpen(!isOpen)
              onToggle?.(!isOpen)
            }}
          >
            {icon ?? chevron}
            {words}
            {icon && chevron}
          </button>
        ) : (
          <div className={line}>
            {icon}
            {words}
          </div>
        )}
        {action}
      </div>
      {isOpen && children && <div id={id}>{children}</div>}
    </div>
  )
}
