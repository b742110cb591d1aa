type Save = () => Promise<void>
const saves = new Set<Save>()

/** An open editor says how to save what it holds; the result takes that back. */
export function registerEditorSave(save: Save): () => void {
  saves.add(save)
  return () => void saves.delete(save)
}

/** Resolves when every open editor has saved, and rejects when one cannot. */
export async function flushEditorsForUpdate(): Promise<void> {
  await Promise.all([...saves].map((save) => save()))
}

/** For reading back what was just written: waits until the editors have handed it over, as far as they can. */
export async function settleEditors(): Promise<void> {
  await flushEditorsForUpdate().catch(() => {})
}
