import type { PrepareForExitResult, QuiesceReason, RuntimeLifecycle } from '../../runtime/index.ts'

type Refusal = Exclude<ReturnType<RuntimeLifecycle['admitTerminalAction']>, { status: 'admitted' }>

/**
 * Whoever has the program end for good, as a reset and an update do, lets nobody begin anything new and saves what every
 * window holds. Where that is refused, everything goes on as it was. `stopWork` then has no way back.
 */
export async function holdForEnding(
  runtime: RuntimeLifecycle,
  freeze: () => Promise<boolean>,
  ending: { reason: QuiesceReason; deadlineMs: number },
): Promise<
  Refusal | { status: 'unsaved' } | { status: 'held'; stopWork: () => Promise<PrepareForExitResult> }
> {
  const activeWorkPolicy = 'refuse'
  const verdict = runtime.admitTerminalAction({ activeWorkPolicy })
  if (verdict.status !== 'admitted') return verdict
  const { admission } = verdict
  if (await freeze())
    return {
      status: 'held',
      stopWork: () => runtime.prepareForExit({ ...ending, activeWorkPolicy, admission }),
    }
  admission.hold.release()
  return { status: 'unsaved' }
}
