import { Delayed } from '../../shell/index.ts'

const bar = 'h-4 rounded-(--radius-inner) bg-(--color-skeleton)'
const LINES = ['w-full', 'w-full', 'w-2/3', 'w-full', 'w-5/6', 'w-full', 'w-1/2']

/** The writing room in grey, in which most novels open. */
export function NovelSkeleton({ label }: { label: string }) {
  return (
    <Delayed>
      <div role="status" aria-busy="true" aria-label={label} className="flex h-full flex-col">
        <div className="flex h-12 shrink-0 items-center border-b border-(--color-border) bg-(--color-background-surface) px-5">
          <div className={`w-50 ${bar}`} />
        </div>
        <div className="flex min-h-0 grow">
          <div className="flex w-65 flex-col gap-4 bg-(--color-background-body) p-4">
            {LINES.map((width, line) => (
              <div key={line} className={`${width} ${bar}`} />
            ))}
          </div>
          <div className="grow bg-(--color-background-surface)">
            <div className="mx-auto flex w-[min(640px,100%-48px)] flex-col gap-4 pt-8">
              <div className={`mb-8 w-40 ${bar}`} />
              {LINES.map((width, line) => (
                <div key={line} className={`${width} ${bar}`} />
              ))}
            </div>
          </div>
        </div>
      </div>
    </Delayed>
  )
}
