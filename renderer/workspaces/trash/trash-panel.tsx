/*
 * Lays out one opened item: a header with its title, a body for the children and an optional
 * footer. The manuscript's language is set on the article, and the line below the title and the
 * footer are set back to the page's language. From a container width of 860px on, the back button
 * is hidden and a border parts the panel from the list.
 */
import type { ReactNode } from 'react'
import { Button, Heading } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'

interface TrashPanelProps {
  title: string
  about: string
  /** The language of the manuscript. */
  lang?: string
  /** What can be done with it. */
  footer?: ReactNode
  onClose: () => void
  /**
   * Stands in a region that scrolls by itself and takes focus, so the keyboard can scroll it while
   * header and footer stay in place.
   */
  children: ReactNode
}

/** What is open for reading beside the trash; in a narrow window it stands in its place. */
export function TrashPanel({ title, about, lang, footer, onClose, children }: TrashPanelProps) {
  // The id trash-open below is fixed and labels both the article and its scrolling region, so only
  // one panel may be mounted at a time.
  const { t, lang: pageLanguage } = useTranslation()
  return (
    <article
      aria-labelledby="trash-open"
      lang={lang}
      className="flex min-h-0 flex-col border-(--color-border) @min-[860px]:border-s"
    >
      <header className="px-8 pt-11">
        <Button
          variant="ghost"
          size="sm"
          icon="chevronLeft"
          label={t('nav.trash')}
          onClick={onClose}
          className="-ms-2 mb-3 @min-[860px]:hidden"
        />
        <Heading level={2} id="trash-open" className="manuscript">
          {title}
        </Heading>
        <p
          lang={pageLanguage}
          className="text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)"
        >
          {about}
        </p>
      </header>
      <div
        role="region"
        aria-labelledby="trash-open"
        tabIndex={0}
        className="min-h-0 grow overflow-y-auto py-6 ps-8 pe-5 [scrollbar-gutter:stable]"
      >
        {children}
      </div>
      {footer && (
        <footer
          lang={pageLanguage}
          className="flex shrink-0 flex-col gap-2 border-t border-(--color-border) px-8 py-4 text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)"
        >
          {footer}
        </footer>
      )}
    </article>
  )
}
