import {
  createContext,
  createElement,
  useContext,
  type AnchorHTMLAttributes,
  type ComponentType,
  type ElementType,
  type ReactNode,
  type Ref,
} from 'react'

const LinkContext = createContext<ElementType>('a')

/** Every kit link below navigates with this component. It receives `href`, a reference and anchor attributes. */
export function LinkProvider({ component, children }: { component: ElementType; children?: ReactNode }) {
  return <LinkContext value={component}>{children}</LinkContext>
}

/** The component that draws links here: `as` when given, else the environment's. */
export function useLinkComponent(as?: ElementType): ElementType {
  const component = useContext(LinkContext)
  return as ?? component
}

interface EnvironmentLinkProps extends AnchorHTMLAttributes<HTMLElement> {
  as?: ElementType
  ref?: Ref<HTMLElement>
}

/** A link drawn by the environment's link component. */
export function EnvironmentLink({ as, ...attributes }: EnvironmentLinkProps) {
  return createElement(useLinkComponent(as), attributes)
}

interface LinkWithToProps {
  href?: string
  ref?: Ref<HTMLAnchorElement>
  [attribute: string]: unknown
}

function nameOf(component: ElementType): string {
  if (typeof component === 'string') return component
  return component.displayName || component.name || 'Component'
}

/** Adapts a routing link, which navigates by `to`, to the kit's `href`. Wrap it once, outside rendering. */
export function createLinkWithTo(component: ElementType): ComponentType<LinkWithToProps> {
  const Component: ElementType = component
  function LinkWithTo({ href, ref, ...attributes }: LinkWithToProps) {
    return <Component ref={ref} href={href} to={href} {...attributes} />
  }
  LinkWithTo.displayName = `LinkWithTo(${nameOf(component)})`
  return LinkWithTo
}
