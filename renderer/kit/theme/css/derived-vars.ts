/**
 * Some components draw from variables what a theme would naturally write as a property: the padding of a
 * container, the diameter of a spinner.
 */
type DerivedVars = {
  /** Variables that take the value of the property. */
  vars?: readonly string[]
  /** The property itself is then not written. */
  replaces?: boolean
  /** Padding that becomes the variables which the content of a container reads. */
  expand?: 'container'
}

const CONTAINER: readonly DerivedVars[] = [{ expand: 'container' }]

const REGISTRY: Readonly<Record<string, Readonly<Record<string, readonly DerivedVars[]>>>> = {
  card: { padding: CONTAINER },
  section: { padding: CONTAINER },
  dialog: { padding: CONTAINER },
  'number-input': { padding: CONTAINER },
  spinner: {
    width: [{ vars: ['--spinner-diameter'], replaces: true }],
    color: [{ vars: ['--spinner-color'], replaces: true }],
  },
}

export function getDerivedVars(component: string, property: string): readonly DerivedVars[] {
  return REGISTRY[component]?.[property] ?? []
}
