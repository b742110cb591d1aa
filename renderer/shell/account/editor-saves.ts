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

const lastWords = new Set<Save>()

/** Whoever still hears words says how to write them down; the result takes that back. */
export function registerLastWords(finish: Save): () => void {
  lastWords.add(finish)
  return () => void lastWords.delete(finish)
}

/** Before the page ends: what is being said is written down first, and then saved with the rest. */
export async function flushEditorsAtTheEnd(): Promise<void> {
  await Promise.all([...lastWords].map((finish) => finish()))
  await flushEditorsForUpdate()
}

/** For reading back what was just written: waits until the editors have handed it over, as far as they can. */
export async function settleEditors(): Promise<void> {
  await flushEditorsForUpdate().catch(() => {})
}
