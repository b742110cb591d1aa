import type { ReactNode } from 'react'
import { Badge, List, ListItem, Text } from '../../kit/index.ts'
import { cn } from '../cn.ts'
import { AppleIcon, GoogleIcon } from './provider-icons.tsx'

interface LinkedLoginMethod {
  /** "google"; any other is drawn as Apple's. */
  provider: string
  label: string
  description?: ReactNode
  linked: boolean
  /** What an author can do about a method that is not linked. */
  action?: ReactNode
}

interface LinkedLoginMethodsProps {
  methods: readonly LinkedLoginMethod[]
  linkedLabel: string
  notLinkedLabel: string
  className?: string
}

/** The ways into the account, and which of them lead there. */
export function LinkedLoginMethods({
  methods,
  linkedLabel,
  notLinkedLabel,
  className,
}: LinkedLoginMethodsProps) {
  return (
    <List hasDividers className={cn('border-b-0', className)}>
      {methods.map(({ provider, label, description, linked, action }) => (
        <ListItem
          key={provider}
          className="px-0"
          startContent={
            <span
              aria-hidden="true"
              className="flex size-8 items-center justify-center rounded-full border border-(--color-border) text-(--color-icon-primary)"
            >
              {provider === 'google' ? <GoogleIcon /> : <AppleIcon />}
            </span>
          }
          label={label}
          description={description}
          endContent={
            linked ? (
              <Badge label={linkedLabel} />
            ) : (
              (action ?? <Text color="secondary">{notLinkedLabel}</Text>)
            )
          }
        />
      ))}
    </List>
  )
}
