/*
 * Checks that `load` tells models apart by their address without the query, with a fake scene that
 * notes the path of each file it is asked to load.
 */
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { apiJson } from '@/core/transport'
import type { BimScene } from './scene/useBimScene'
import { useDashboardModel } from './useDashboardModel'

vi.mock('@/core/transport', () => ({ apiJson: vi.fn() }))
vi.mock('@/core/runtimeConfig', () => ({ getRuntimeConfig: () => ({ apiUrl: '/api' }) }))

test('a model is loaded again only if it has changed, not if its address has a new token', async () => {
  const modelLoaded = ref(false)
  const loadedPaths: string[] = []
  const scene = {
    modelLoaded,
    modelLoading: ref(false),
    modelVersion: ref(''),
    forgetView() {},
    async loadIfcFromUrl(url: string) {
      loadedPaths.push(new URL(url).pathname)
      // Without this, `load` would take the model as absent and load the house a second time.
      modelLoaded.value = true
    },
  }
  const { load } = useDashboardModel(() => 'building', scene as unknown as BimScene)
  // The second address differs only in its token, so it adds no path.
  for (const modelUrl of ['/house.ifc?token=1', '/house.ifc?token=2', '/barn.ifc?token=2']) {
    vi.mocked(apiJson).mockResolvedValue([{ modelUrl }])
    await load()
  }
  expect(loadedPaths).toEqual(['/house.ifc', '/barn.ifc'])
})
