import { type ComponentType, useEffect, useState } from 'react'

/** A view whose code the page has not loaded yet. */
export type LateView<Props> = ComponentType<Props> & {
  /** Loads the code, for whoever knows that the view will be wanted soon. Never fails. */
  preload(): Promise<void>
}

/**
 * Draws nothing until the code is there, which takes a moment since it lies on this computer; React's own `lazy`
 * would hold the view back for up to 300 ms.
 */
export function lateView<Props extends object>(load: () => Promise<ComponentType<Props>>): LateView<Props> {
  let View: ComponentType<Props> | undefined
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
  return Object.assign(Late, { preload: () => fetchView().catch(() => {}) })
}
