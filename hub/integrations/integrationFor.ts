import type { User } from '@/core/user'

/**
 * Returns an integration as this user may see it. The configuration contains keys and passwords, so
 * only installers and administrators get it.
 */
export function integrationFor(
  integration: { id: string; config?: unknown },
  user: User | null,
): object {
  if (user?.role === 'admin' || user?.role === 'installer') return integration
  const { config: _secret, ...publicIntegration } = integration
  return publicIntegration
}
