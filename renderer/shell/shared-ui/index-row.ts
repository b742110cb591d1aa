/**
 * The classes of a row in a rail that leads to what lies beside it. The chosen row (`aria-current`) takes the
 * colour of the sheet and touches it, like an index tab, so the rail has no padding on that side.
 * High contrast draws transparent borders too, and would make every row look chosen.
 */
export const indexRow =
  'relative flex h-8 w-full items-center gap-2 rounded-s-(--radius-element) border border-e-0 border-transparent px-2 text-start -outline-offset-2 hover:bg-(--color-overlay-hover) aria-[current]:border-(--color-border) aria-[current]:bg-(--color-background-surface) aria-[current]:font-medium forced-colors:not-aria-[current]:border-[Canvas]'
