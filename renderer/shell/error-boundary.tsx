import { Component, type ErrorInfo, type ReactNode } from 'react'
import { Button } from '../kit/index.ts'
import { translate } from './i18n/translate.ts'

interface ErrorBoundaryProps {
  fallback: ReactNode
  children: ReactNode
  /** A change of it gives the children another chance. */
  resetKey?: unknown
  onError?: (error: unknown, info: ErrorInfo) => void
}

/** Contains a failure of what it holds: the rest of the page goes on. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { hasFailed: boolean; resetKey: unknown }> {
  override state = { hasFailed: false, resetKey: this.props.resetKey }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  static getDerivedStateFromProps(props: ErrorBoundaryProps, state: { resetKey: unknown }) {
    return Object.is(props.resetKey, state.resetKey) ? null : { hasFailed: false, resetKey: props.resetKey }
  }

  override componentDidCatch(error: unknown, info: ErrorInfo) {
    this.props.onError?.(error, info)
  }

  override render() {
    return this.state.hasFailed ? this.props.fallback : this.props.children
  }
}

/** For a failure that nothing else contained. Its texts need no provider, since one may be what failed. */
export function AppErrorFallback() {
  return (
    <div className="flex h-dvh flex-col items-center justify-center gap-4 p-8 text-center">
      <h1 className="text-(length:--text-heading-1-size) font-semibold">{translate('app.crash.title')}</h1>
      <p className="max-w-md text-(--color-text-secondary)">{translate('app.crash.body')}</p>
      <Button variant="primary" label={translate('app.crash.reload')} onClick={() => location.reload()} />
    </div>
  )
}
