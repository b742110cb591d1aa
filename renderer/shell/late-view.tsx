import { type ComponentType, useEffect, useReducer, useState } from 'react'

/** A view whose code the page has not loaded yet. */
export type LateView<Props> = ComponentType<Props> & {
  /** Loads the code, for whoever knows that the view will be wanted soon. Never fails. */
  preload(): Promise<void>
  /** Whether nothing is to be waited for, since the code is there or can't be loaded, which the view says in its place. */
  isSettled(): boolean
}

/**
 * Draws nothing until the code is there, which takes a moment since it lies on this computer; React's own `lazy`
 * would hold the view back for up to 300 ms.
 */
export function lateView<Props extends object>(load: () => Promise<ComponentType<Props>>): LateView<Props> {
  let View: ComponentType<Props> | undefined
  let hasFailed = false
  const fetchView = async () => {
    View ??= await load()
  }

  function Late(props: Props) {
    const [failure, setFailure] = useState<{ error: unknown }>()
    const [, setLoaded] = useState(View !== undefined)
    useEffect(() => {
      fetchView().then(
        () => setLoaded(true),
        (error: unknown) => setFailure({ error }),
      )
    }, [])
    if (failure) throw failure.error
    return View ? <View {...props} /> : null
  }
  return Object.assign(Late, {
    preload: () =>
      fetchView().catch(() => {
        hasFailed = true
      }),
    isSettled: () => hasFailed || View !== undefined,
  })
}

/** Whether `views` can be drawn at once, so that none of them pushes away what stood there before it. */
export function useSettledViews(views: readonly Pick<LateView<never>, 'preload' | 'isSettled'>[]): boolean {
  const [, drawAgain] = useReducer((count: number) => count + 1, 0)
  const areSettled = views.every((view) => view.isSettled())
  // With every render: meanwhile others may be wanted.
  useEffect(() => {
    if (!areSettled) void Promise.all(views.map((view) => view.preload())).then(drawAgain)
  })
  return areSettled
}
