/**
 * The browser asks a page in the same words before it leaves for another and before its window closes. A page
 * that reloads itself asks nobody, and one that leads outside is refused where its request is answered; only
 * a closing window is a question for the program.
 */
export class LeaveQuestion {
  #navigation: 'none' | 'will ask' | 'has asked' = 'none'

  /** The page wants to go elsewhere, and is asked next. */
  navigationRequested() {
    this.#navigation = 'will ask'
  }

  /** One that the page wanted has asked by now; one that the host wanted asks only then. */
  navigationStarted() {
    if (this.#navigation === 'none') this.#navigation = 'will ask'
  }

  navigationEnded() {
    this.#navigation = 'none'
  }

  /** Whether the question that has come is about closing the window. */
  isAboutClosing(): boolean {
    if (this.#navigation !== 'will ask') return true
    this.#navigation = 'has asked'
    return false
  }
}
