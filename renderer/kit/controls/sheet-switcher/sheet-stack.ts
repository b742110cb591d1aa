// Which sheets of a switcher can be seen, and what each of them does right now. The lowest comes first; a sheet
// that is not in the stack is hidden.

/**
 * "entering" comes in, "active" is the one in use. "covered" lies beneath another; it is "aligning" while it
 * moves down to hide behind that one, and "fading" when the switcher closes above it. "exiting" goes out.
 */
export type SheetPhase = 'active' | 'entering' | 'covered' | 'aligning' | 'fading' | 'exiting' | 'hidden'

interface StackedSheet {
  readonly id: string
  readonly phase: SheetPhase
}

export type SheetStack = readonly StackedSheet[]

const isInUse = ({ phase }: StackedSheet) => phase === 'active' || phase === 'entering'
export const isLeaving = ({ phase }: StackedSheet) => phase === 'exiting' || phase === 'fading'

export function phaseOf(stack: SheetStack, sheetId: string): SheetPhase {
  return stack.find(({ id }) => id === sheetId)?.phase ?? 'hidden'
}

/** Makes another sheet the active one, or none: one that lies beneath comes forth, any other lies down on top. */
export function moveTo(stack: SheetStack, sheetId: string | null): SheetStack {
  const place = stack.findIndex((sheet) => sheet.id === sheetId && !isLeaving(sheet))
  if (sheetId !== null && place < 0) {
    const beneath = stack
      .filter(({ id }) => id !== sheetId)
      .map((sheet) => (isInUse(sheet) ? withPhase(sheet, 'covered') : sheet))
    return [...beneath, { id: sheetId, phase: 'entering' }]
  }
  return stack.map((sheet, index) => {
    if (index < place || isLeaving(sheet)) return sheet
    if (index === place) return isInUse(sheet) ? sheet : withPhase(sheet, 'active')
    return withPhase(sheet, isInUse(sheet) ? 'exiting' : 'fading')
  })
}

/** Those beneath a sheet begin to hide when it really begins to come in. */
export function beginEntering(stack: SheetStack, sheetId: string): SheetStack {
  if (phaseOf(stack, sheetId) !== 'entering') return stack
  return stack.map((sheet) => (sheet.phase === 'covered' ? withPhase(sheet, 'aligning') : sheet))
}

/** What a sheet is after the movement of a phase, unless it has begun another one meanwhile. */
export function endMotion(stack: SheetStack, sheetId: string, phase: SheetPhase): SheetStack {
  return stack.flatMap((sheet) => {
    if (sheet.id !== sheetId || sheet.phase !== phase) return [sheet]
    if (isLeaving(sheet)) return []
    if (phase === 'entering') return [withPhase(sheet, 'active')]
    return phase === 'aligning' ? [withPhase(sheet, 'covered')] : [sheet]
  })
}

function withPhase({ id }: StackedSheet, phase: SheetPhase): StackedSheet {
  return { id, phase }
}
