import { LogIn } from 'lucide-react'
import { Button, Icon, Text } from '../../kit/index.ts'
import { useAppModalsStore } from '../stores/app-modals-store.ts'

interface SignInRequiredProps {
  message: string
  /** What the button says. */
  cta: string
}

/** In the place of what only a signed-in author can see, with the way there. */
export function SignInRequired({ message, cta }: SignInRequiredProps) {
  const openAuthModal = useAppModalsStore((modals) => modals.openAuthModal)
  return (
    <div className="flex flex-col items-center gap-4 p-6 text-center">
      <span
        aria-hidden="true"
        className="flex size-10 items-center justify-center rounded-full bg-(--color-accent-muted) text-(--color-text-accent)"
      >
        <Icon icon={LogIn} />
      </span>
      <Text color="secondary">{message}</Text>
      <Button variant="primary" label={cta} onClick={openAuthModal} />
    </div>
  )
}
