import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { apiJson } from '@/core/transport'
import { useThisPanelStore } from '../useThisPanelStore'
import { usePhotos } from './usePhotos'

vi.mock(import('@/core/transport'), async (original) => ({
  ...(await original()),
  apiJson: vi.fn(),
}))

test('a panel that hangs for months shows the photos of today', async () => {
  setActivePinia(createPinia())
  useThisPanelStore().panelConfig = { screensaverSource: 'photos' }
  const gallery = (...names: string[]) =>
    vi
      .mocked(apiJson)
      .mockResolvedValue({ items: names.map((name) => ({ url: `data:image/${name}` })) })
  const isAsleep = ref(false)
  const scope = effectScope()

  gallery('summer')
  const photo = scope.run(() => usePhotos(() => isAsleep.value))!
  await vi.waitFor(() => expect(photo.value).toContain('summer'))
  gallery('winter')
  isAsleep.value = true
  await vi.waitFor(() => expect(photo.value).toContain('winter'))
  scope.stop()
})
