import { apiPath } from '@/core/apiPath'
import { apiJson } from '@/core/transport'

export interface BimModel {
  name?: string | null
  modelUrl?: string | null
}

const pathOf = (dashboardId: string) => apiPath`/dashboards/${dashboardId}/bim-models`

/** Returns the newest building model of a dashboard. The hub lists it first. */
export async function readModel(dashboardId: string): Promise<BimModel | undefined> {
  return (await apiJson<BimModel[] | null>(pathOf(dashboardId)))?.[0]
}

export const NOT_AN_IFC_FILE = 'This file is not an IFC model'

/** True if the file begins like an IFC file. The rest of it isn't checked here. */
export const isIfcFile = (file: File): Promise<boolean> =>
  file
    .slice(0, 1024)
    .text()
    .then(
      (beginning) => beginning.includes('ISO-10303-21'),
      () => false,
    )

export const modelNameOf = ({ name }: File) => name.replace(/\.ifc$/i, '')

export function uploadModel(
  dashboardId: string,
  file: File,
  name = modelNameOf(file),
  onUploadProgress?: (fraction: number) => void,
): Promise<unknown> {
  const body = new FormData()
  body.append('bim_model', file)
  body.append('bim_model_name', name || 'BIM Model')
  return apiJson(pathOf(dashboardId), { method: 'POST', body, onUploadProgress })
}
