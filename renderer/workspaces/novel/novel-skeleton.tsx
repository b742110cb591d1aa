/*
 * Stands in for a novel while it loads: a top bar, a side column and a page of text in outline,
 * announced as one busy status under the given label.
 */
import { Delayed, GreyLines } from '../../shell/index.ts'

/**
 * Without a width, which each bar adds for itself: the one above is wider than the one for the
 * title.
 */
const bar = 'h-4 rounded-(--radius-inner) bg-(--color-skeleton)'

/** The writing room in grey, in which most novels open. */
export function NovelSkeleton({ label }: { label: string }) {
  return (
    <Delayed>
      <div
        role="status"
        aria-busy="true"
        aria-label={label}
        className="flex h-full flex-col bg-(--color-background-body)"
      >
        <div className="flex h-12 shrink-0 items-center px-5">
          <div className={`w-50 ${bar}`} />
        </div>
        <div className="flex min-h-0 grow">
          <GreyLines className="w-65 gap-4 p-4" />
          <div className="grow rounded-ss-(--radius-container) border-t border-(--color-border) bg-(--color-background-surface)">
            <div className="mx-auto w-[min(640px,100%-48px)] pt-8">
              <div className={`mb-12 w-40 ${bar}`} />
              <GreyLines />
            </div>
          </div>
        </div>
      </div>
    </Delayed>
  )
}
