/*
 * Keeps the building models and saved viewpoints of the dashboards in memory, starting with one
 * sample house. The list of models gives out addresses rather than contents, and the client
 * fetches a model through the separate route on `files`. Routes that add or change something first
 * check the role, then the dashboard or viewpoint, and then the request's contents.
 */
import { randomUUID } from 'node:crypto'
import type { Viewpoint } from '@/dashboards/model/viewpoints/useBimViewpoints'
import { BUILDING, buildingViews } from './home/building/board'
import { houseModel } from './home/building/house'
import { allow, bodyOf, find, HubError, textOf } from './http'
import type { Hub } from './hub'

/**
 * 200 MiB, or 209,715,200 bytes.
 */
const MODEL_BYTES = 200 * 1024 ** 2

interface Model {
  id: string
  dashboardId: string
  name: string
  /**
   * A function, so that the content is only produced when a client asks for the model.
   */
  file: () => Promise<string | ArrayBuffer> | string
}

type StoredViewpoint = Viewpoint & { dashboardId: string }

/** The 3D building models of dashboards, and the viewpoints that users saved in them. */
export function buildingModels({ api, files, home }: Hub) {
  /** Newest first. */
  const models: Model[] = [
    { id: 'house', dashboardId: BUILDING, name: 'Linden House', file: houseModel },
  ]
  let viewpoints: StoredViewpoint[] = buildingViews().map((view) => ({
    ...view,
    dashboardId: BUILDING,
  }))

  // Looks the dashboard up just to make sure that it exists. An unknown id ends the request here.
  const dashboardOf = (id: string) => find(home.dashboards, id, 'Dashboard').id
  // Leaves out the `file` function, which JSON can't carry, and adds the address to fetch the
  // content from.
  const toResponse = ({ file: _, ...model }: Model) => ({
    ...model,
    modelUrl: `/api/building-models/${model.id}`,
  })

  files.get('/building-models/:id', async (call) => {
    const { file } = find(models, call.req.param('id'), 'Model')
    return call.body(await file(), 200, { 'Content-Type': 'application/x-step' })
  })

  api.get('/dashboards/:id/bim-models', (call) => {
    const id = dashboardOf(call.req.param('id'))
    return call.json(models.filter(({ dashboardId }) => dashboardId === id).map(toResponse))
  })
  api.post('/dashboards/:id/bim-models', async (call) => {
    allow(call, 'resident', 'installer')
    const dashboardId = dashboardOf(call.req.param('id'))
    const { bim_model: file, bim_model_name: name } = await call.req.parseBody()
    // A missing field is undefined and a plain text field is a string, so this refuses both.
    if (!(file instanceof File)) throw new HubError(400, 'A building model is required')
    if (!name) throw new HubError(400, 'bim_model_name is required')
    // Only the ending of the name is checked, in upper or lower case: `House.IFC` passes.
    if (!/\.ifc$/i.test(file.name)) throw new HubError(415, 'This is not an IFC file')
    if (file.size > MODEL_BYTES) throw new HubError(413, 'This model is too large')
    const model = {
      id: randomUUID(),
      dashboardId,
      name: String(name),
      file: () => file.arrayBuffer(),
    }
    models.unshift(model)
    return call.json(toResponse(model), 201)
  })

  api.get('/dashboards/:id/viewpoints', (call) => {
    const id = dashboardOf(call.req.param('id'))
    return call.json(viewpoints.filter(({ dashboardId }) => dashboardId === id))
  })
  api.post('/dashboards/:id/viewpoints', async (call) => {
    allow(call, 'resident', 'installer')
    const dashboardId = dashboardOf(call.req.param('id'))
    const body = await bodyOf(call)
    const name = textOf(body, 'name').trim()
    for (const field of ['cameraPosition', 'cameraTarget', 'cameraUp']) {
      if (!isPoint(body[field])) throw new HubError(400, `${field} must be a point`)
    }
    // `id` and `dashboardId` come after the body, so a request can't choose them. Other fields are
    // stored as they were sent.
    const viewpoint = { ...(body as unknown as Viewpoint), name, id: randomUUID(), dashboardId }
    viewpoints.push(viewpoint)
    return call.json(viewpoint, 201)
  })
  api.put('/dashboards/:id/viewpoints/:viewpoint', async (call) => {
    allow(call, 'resident', 'installer')
    const viewpoint = find(viewpoints, call.req.param('viewpoint'), 'Viewpoint')
    const { id, dashboardId } = viewpoint
    // Changes the stored object in place. Fields missing from the body keep their values, and the
    // old `id` and `dashboardId` are put back last.
    return call.json(Object.assign(viewpoint, await bodyOf(call), { id, dashboardId }))
  })
  api.delete('/dashboards/:id/viewpoints/:viewpoint', (call) => {
    allow(call, 'resident', 'installer')
    const { id } = find(viewpoints, call.req.param('viewpoint'), 'Viewpoint')
    viewpoints = viewpoints.filter((viewpoint) => viewpoint.id !== id)
    return call.json({ success: true })
  })
}

/**
 * `Number.isFinite` doesn't convert, so `{ x: 1, y: 2, z: '3' }` is no point. Null and missing
 * values fail as well.
 */
const isPoint = (value: unknown) =>
  ['x', 'y', 'z'].every((axis) =>
    Number.isFinite((value as Record<string, unknown> | null)?.[axis]),
  )
