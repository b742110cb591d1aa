import { cn } from '../../cn.ts'

const WIDTHS = ['w-full', 'w-full', 'w-2/3', 'w-full', 'w-5/6', 'w-full', 'w-1/2']

/** Stands where a text will, at the distance of its lines. */
export const GreyLines = ({ className }: { className?: string }) => (
  <div aria-hidden="true" className={cn('flex flex-col gap-3', className)}>
    {WIDTHS.map((width, line) => (
      <div key={line} className={cn('h-4 rounded-(--radius-inner) bg-(--color-skeleton)', width)} />
    ))}
  </div>
)
