import { Delayed } from '../../shell/index.ts'

const bar = 'rounded-(--radius-inner) bg-(--color-skeleton)'

/** The page in grey, for the rare case that its answer takes longer than the eye notices. */
export function HomeSkeleton() {
  return (
    <Delayed>
      <div aria-busy="true" className="mx-auto w-full max-w-308 px-8 pt-17">
        <div className="flex gap-8">
          <div className={`h-65 w-46 ${bar}`} />
          <div className="flex grow flex-col gap-4 pt-6">
            <div className={`h-8 w-60 ${bar}`} />
            <div className={`h-5 w-100 ${bar}`} />
            <div className={`h-5 w-80 ${bar}`} />
          </div>
        </div>
        <div className="mt-26 grid grid-cols-[repeat(auto-fill,minmax(128px,1fr))] gap-6">
          {[0, 1, 2, 3].map((place) => (
            <div key={place} className={`aspect-17/24 ${bar}`} />
          ))}
        </div>
      </div>
    </Delayed>
  )
}
