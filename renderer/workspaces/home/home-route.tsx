import { AuthForm, useAuthStore } from '../../shell/index.ts'

export function HomeDashboardRoute() {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated)
  return (
    <main className="mx-auto flex h-dvh max-w-sm flex-col justify-center">
      {!isAuthenticated && <AuthForm onAuthenticated={() => {}} />}
    </main>
  )
}
