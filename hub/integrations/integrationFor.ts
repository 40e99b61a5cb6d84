import type { User } from '@/core/user'

/** Its configuration holds keys and passwords: only those who look after the home get to see it. */
export function integrationFor(
  integration: { id: string; config?: unknown },
  user: User | null,
): object {
  if (user?.role === 'admin' || user?.role === 'installer') return integration
  const { config: _secret, ...known } = integration
  return known
}
