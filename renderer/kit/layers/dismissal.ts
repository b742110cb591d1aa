import {
  createContext,
  createElement,
  use,
  useCallback,
  useLayoutEffect,
  useState,
  type ReactNode,
} from 'react'
import { useLatest } from '../hooks/latest.ts'
import { isTextComposing, isTopmostLayer, registerLayer, type EscapeBehavior } from './stack.ts'

export const LayerDepthContext = createContext(0)

/** How deeply the caller is nested in layers. */
export function useLayerDepth(): number {
  return use(LayerDepthContext)
}

/** A layer wraps its content in it, so that layers opened from inside lie above. */
export function LayerDepthProvider({ children }: { children?: ReactNode }) {
  return createElement(LayerDepthContext, { value: useLayerDepth() + 1 }, children)
}

export interface LayerDismissalOptions {
  isActive?: boolean
  onDismiss: () => void
  escapeBehavior?: EscapeBehavior
  getContainer?: () => Element | null | undefined
  isPresent?: () => boolean
  isEnabled?: boolean
}

/**
 * Makes the caller a layer that Escape can close, while it is active. The answered function says whether a
 * close request that came by another way than the keyboard may be honoured now.
 */
export function useLayerDismissal({
  isActive = false,
  onDismiss,
  escapeBehavior = 'close',
  getContainer,
  isPresent,
  isEnabled = true,
}: LayerDismissalOptions): () => boolean {
  const depth = useLayerDepth()
  const [token] = useState(() => ({}))
  const latest = useLatest({ onDismiss, getContainer, isPresent })

  const isRegistered = isActive && isEnabled
  useLayoutEffect(() => {
    if (!isRegistered) return undefined
    return registerLayer({
      token,
      depth,
      behavior: escapeBehavior,
      getContainer: () => latest.current.getContainer?.(),
      isPresent: () => latest.current.isPresent?.() ?? true,
      dismiss: () => latest.current.onDismiss(),
    })
  }, [isRegistered, depth, escapeBehavior, token, latest])

  return useCallback(() => isRegistered && !isTextComposing() && isTopmostLayer(token), [isRegistered, token])
}
