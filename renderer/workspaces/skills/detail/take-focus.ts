/** As a `ref`: the element takes the keyboard once it is there, because what had it is gone. */
export const takeFocus = (element: HTMLElement | null): void => element?.focus()
