/*
 * Draws a small picture of the application for one theme choice, made of empty coloured spans and
 * hidden from screen readers. The system choice stacks two miniatures, light below and dark above,
 * with the upper one clipped to a triangle.
 */
import type { ThemeChoice } from '../../../shell/index.ts'

/** The application in small, in the colours of the theme it stands for. */
export function ThemePreview({ theme }: { theme: ThemeChoice }) {
  // Only 'dark' starts from the dark miniature. For 'system' the clip keeps the corners top right,
  // bottom right and bottom left, so light remains at the top left.
  return (
    <span
      data-theme-preview={theme}
      aria-hidden="true"
      className="relative block forced-color-adjust-none overflow-hidden rounded-(--radius-inner)"
    >
      <Miniature scheme={theme === 'dark' ? 'dark' : 'light'} />
      {/* Whatever the system says: half of each. */}
      {theme === 'system' && (
        <span className="absolute inset-0 [clip-path:polygon(100%_0,100%_100%,0_100%)]">
          <Miniature scheme="dark" />
        </span>
      )}
    </span>
  )
}

/**
 * Has no width: a line fills its column unless a width class is added.
 */
const LINE = 'block h-1 rounded-full bg-(--color-track)'

/** The attribute sets the colour scheme, from which every token takes its value. */
function Miniature({ scheme }: { scheme: 'light' | 'dark' }) {
  // Spans throughout, because the preview stands inside a label, where HTML allows phrasing
  // content only.
  return (
    <span
      data-velmor-media={scheme}
      className="relative grid aspect-16/10 grid-cols-[25%_1fr] bg-(--color-background-body)"
    >
      <span className="flex flex-col gap-1.5 px-2.5 py-3">
        <span className={`${LINE} w-4/5`} />
        <span className={`${LINE} w-3/5`} />
        <span className={`${LINE} w-7/10`} />
      </span>
      <span className="mt-3 flex flex-col gap-2 rounded-tl-(--radius-element) bg-(--color-background-surface) p-3.5">
        <span className="h-1.5 w-9/20 rounded-full bg-(--color-text-primary)" />
        <span className={LINE} />
        <span className={LINE} />
        <span className={`${LINE} w-7/10`} />
      </span>
      <span className="absolute right-3 bottom-3 flex gap-1">
        <span className="h-2.5 w-7 rounded-[3px] bg-(--color-track)" />
        <span className="h-2.5 w-7 rounded-[3px] bg-(--color-accent)" />
      </span>
    </span>
  )
}
