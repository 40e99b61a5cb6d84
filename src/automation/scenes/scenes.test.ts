import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, test, vi } from 'vitest'
import { apiJson } from '@/core/transport'
import { normalizeDevice } from '@/devices/model/normalizers'
import type { Room, Scene } from '@/devices/model/types'
import { useImageEditor } from '@/media/editor/useImageEditor'
import ThumbnailField from '@/media/ThumbnailField.vue'
import { actionsFromRows, createValueRows, actionsWithoutRow } from './editor/valueRows'
import { groupScenes, searchScenes } from './groupScenes'
import { isTargetReached } from './sceneActions'

// The test environment can't decode images.
vi.mock('@/media/editor/bitmap', async (load) => ({
  ...(await load<typeof import('@/media/editor/bitmap')>()),
  readBitmap: async () => new Image(),
}))
vi.mock('@/core/transport', async (load) => ({
  ...(await load<typeof import('@/core/transport')>()),
  apiJson: vi.fn(),
}))

it.each([
  [21, 21, true],
  [21, '21', false],
  [1, true, false],
  [undefined, null, true],
  [null, false, false],
  [0, null, false],
  [{ hue: 10, level: 5 }, { hue: 10, level: 5 }, true],
  [{ hue: 10, level: 5 }, { level: 5, hue: 10 }, false],
])('a value of %j with the target %j is reached: %j', (current, target, reached) =>
  expect(isTargetReached(current, target)).toBe(reached),
)

const room = (id: string, roomName: string, sortOrder = 0) => ({ id, roomName, sortOrder }) as Room
const scene = (sceneName: string, roomId?: string) =>
  ({ id: sceneName, sceneName, roomId }) as Scene

test('scenes are grouped by room, and can be searched by the room’s name', () => {
  const rooms = [
    room('k', 'Kitchen'),
    room('h', 'Hall'),
    room('a', 'Attic', -1),
    room('e', 'Empty'),
  ]
  const scenes = [
    scene('Cook', 'k'),
    scene('Night', ''),
    scene('Arrive', 'h'),
    scene('Lost', 'gone'),
    scene('Eat', 'k'),
    scene('Paint', 'a'),
  ]
  const grouped = groupScenes(scenes, rooms).map((group) => [
    group.room?.roomName,
    ...group.scenes.map(({ sceneName }) => sceneName),
  ])
  expect(grouped).toEqual([
    [undefined, 'Night', 'Lost'],
    ['Attic', 'Paint'],
    ['Hall', 'Arrive'],
    ['Kitchen', 'Cook', 'Eat'],
  ])
  const found = (text: string) => searchScenes(scenes, rooms, text).map(({ id }) => id)
  expect(found('  ')).toHaveLength(scenes.length)
  expect(found(' KITCH ')).toEqual(['Cook', 'Eat'])
  expect(found('ni')).toEqual(['Night'])
})

test('the table lists the room’s settable values, and saves the ticked ones together with unlisted actions', () => {
  const value = (valueKey: string, valueType: string, more = {}) => ({
    id: valueKey,
    valueKey,
    valueType,
    ...more,
  })
  const devices = [
    normalizeDevice({
      id: 'lamp',
      deviceName: 'Floor Lamp',
      shortName: 'Lamp',
      roomId: 'hall',
      values: [
        value('on', 'Boolean'),
        value('level', 'number', { name: 'Level', currentValue: 0, metadata: { max_value: 50 } }),
        value('ledColor', 'string'),
        value('power', 'number', { modeSettable: false }),
        { id: 'keyless', valueType: 'string' },
      ],
    }),
    normalizeDevice({
      id: 'far',
      deviceName: 'Far',
      roomId: 'attic',
      values: [value('x', 'enum')],
    }),
  ]
  const action = (valueId: string, targetValue: unknown, actionType = 'set_device_value') => ({
    actionType,
    config: { valueId, targetValue },
    delayMs: 500,
    sortOrder: 7,
  })
  const actions = [
    action('level', 10),
    action('level', 30),
    action('on', true, 'wait'),
    action('x', 1),
  ]
  const rows = createValueRows(devices, 'hall', actions)
  expect(
    rows.map((row) => [row.valueName, row.trait.trait_type, row.included, row.targetValue]),
  ).toEqual([
    ['on', 'Boolean', false, false],
    ['Level', 'Number', true, 30],
    ['ledColor', 'Color', false, ''],
    ['', 'String', false, ''],
  ])
  expect(actionsWithoutRow(rows, actions)).toEqual(actions.slice(2))
  rows[1]!.targetValue = 40
  rows[2]!.included = true
  expect(actionsFromRows(rows, actions)).toEqual([
    { ...action('level', 10), sortOrder: 0 },
    { ...action('level', 40), sortOrder: 1 },
    { ...action('on', true, 'wait'), sortOrder: 2 },
    { ...action('x', 1), sortOrder: 3 },
    { ...action('ledColor', ''), delayMs: 0, sortOrder: 4 },
  ])
  rows[1]!.included = false
  expect(actionsFromRows(rows, actions.slice(0, 2))).toMatchObject([
    { config: { valueId: 'ledColor' } },
  ])
})

test('a thumbnail is edited before its upload, and closing the editor cancels the upload', async () => {
  setActivePinia(createPinia())
  vi.mocked(apiJson).mockResolvedValue({ thumbnailUrl: 'data:image/png;base64,new' })
  const input = vi.spyOn(HTMLInputElement.prototype, 'click').mockReturnValue()
  const part = mount(ThumbnailField, {
    props: { title: 'Scene Thumbnail', path: '/scenes/Night/thumbnail' },
  })
  const file = new File(['large'], 'bed.png', { type: 'image/png' })

  async function choose() {
    await part.get('button').trigger('click')
    const field = input.mock.contexts.at(-1) as HTMLInputElement
    Object.defineProperty(field, 'files', { value: [file], configurable: true })
    field.dispatchEvent(new Event('change'))
    await flushPromises()
  }

  await choose()
  useImageEditor().close()
  await flushPromises()
  expect(apiJson).not.toHaveBeenCalled()

  await choose()
  expect(useImageEditor().options.value).toMatchObject({ aspectRatio: 1 })
  const blob = new Blob(['small'], { type: 'image/jpeg' })
  useImageEditor().save({ blob, width: 512, height: 512, format: 'jpeg' })
  await flushPromises()
  const [path, options] = vi.mocked(apiJson).mock.lastCall!
  expect(path).toBe('/scenes/Night/thumbnail')
  const sent = (options!.body as FormData).get('image') as File
  expect([sent.name, sent.type]).toEqual(['bed.png', 'image/jpeg'])
  expect(part.get('img').attributes('src')).toBe('data:image/png;base64,new')
  expect(part.emitted('update:picture')).toEqual([['data:image/png;base64,new']])
})
