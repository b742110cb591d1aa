import type { ReactNode } from 'react'

export function AssistantPaneHeaderRow({ left, right }: { left: ReactNode; right: ReactNode }) {
  return (
    <header className="flex h-12 shrink-0 items-center gap-0.5 ps-3 pe-2">
      <div className="flex min-w-0 grow items-center">{left}</div>
      {right}
    </header>
  )
}
