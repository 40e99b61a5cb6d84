import { heldIn } from '@/core/ownChanges'
import { apiJson } from '@/core/transport'
import { normalizeDashboard, normalizeList } from '@/devices/model/normalizers'

/** A dashboard as the hub holds it now; what is shown stays. */
export const readDashboard = (id: string) =>
  heldIn(async () => normalizeList(await apiJson('/dashboards'), normalizeDashboard), id)
