/** Brings focus into a sheet that has come to the front. A page that stays in use keeps it, unless the sheet
 * names an element for it. */
export function focusPanel(panel: HTMLElement, isModal: boolean): void {
  if (panel.contains(document.activeElement)) return
  const chosen = panel.querySelector<HTMLElement>('[data-autofocus]')
  if (chosen) chosen.focus({ preventScroll: true })
  else if (isModal) panel.focus({ preventScroll: true })
}
