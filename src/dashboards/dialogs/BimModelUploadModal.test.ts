/*
 * Mounts the upload dialog and walks it through two rejected files, a failed upload and a
 * successful retry. Files arrive through a simulated drop, and the mocked `apiJson` both decides
 * the hub's answer and records the request that is checked at the end.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { ApiError, apiJson } from '@/core/transport'
import BimModelUploadModal from './BimModelUploadModal.vue'

// Only `apiJson` is replaced. The rest of the module stays real, so `ApiError` is the same class
// that the dialog may check for.
vi.mock('@/core/transport', async (original) => ({ ...(await original()), apiJson: vi.fn() }))

const button = (name: string) =>
  [...document.querySelectorAll<HTMLButtonElement>('[role=dialog] button')].find(
    ({ textContent }) => textContent?.trim() === name,
  )!

async function drop(name: string, content = 'ISO-10303-21;') {
  // The second file must be ignored: the upload is later expected to hold the first one.
  const files = [new File([content], name), new File([], 'second.ifc')]
  const zone = document.querySelector('[role=dialog] .border-dashed')!
  // A plain `Event` has no `dataTransfer`, so one is attached by hand.
  const event = Object.assign(new Event('drop', { bubbles: true, cancelable: true }), {
    dataTransfer: { files, items: files.map(() => ({ kind: 'file' })) },
  })
  zone.dispatchEvent(event)
  await flushPromises()
}

test('a model is uploaded under its file name, and stays in the dialog if the upload fails', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const dialog = mount(BimModelUploadModal, {
    props: { open: true, dashboardId: 'a/b' },
    attachTo: document.body,
  })
  await flushPromises()
  await drop('house.dwg')
  expect(document.body.textContent).toContain('Please select an IFC file (.ifc)')
  await drop('page.ifc', '<html>')
  expect(document.body.textContent).toContain('This file is not an IFC model')
  expect(button('Upload Model').disabled).toBe(true)

  // The extension counts in upper case too, and only the last part is cut off for the model's
  // name.
  await drop('House.final.IFC')
  vi.mocked(apiJson).mockRejectedValueOnce(new ApiError('API error: 502', 502))
  button('Upload Model').click()
  await flushPromises()
  expect(document.body.textContent).toContain('Failed to upload IFC model')

  vi.mocked(apiJson).mockResolvedValueOnce({ id: 'new' })
  // No file is dropped again, so this succeeds only if the dialog kept it after the failure.
  button('Upload Model').click()
  await flushPromises()
  const [path, options] = vi.mocked(apiJson).mock.lastCall!
  const body = options!.body as FormData
  // The slash in the id `a/b` must be escaped, or it would split the path.
  expect(path).toBe('/dashboards/a%2Fb/bim-models')
  expect((body.get('bim_model') as File).name).toBe('House.final.IFC')
  expect(body.get('bim_model_name')).toBe('House.final')
  expect(dialog.emitted()).toMatchObject({ uploaded: [[{ id: 'new' }]], 'update:open': [[false]] })
})
