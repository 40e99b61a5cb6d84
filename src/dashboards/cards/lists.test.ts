/*
 * Checks the cards that list devices, rooms and scenes, together with their settings forms. Before
 * each test a new entities store gets one area, two rooms and seven devices, and the expected ids
 * and counts follow from these. Scenes are passed in as dashboard data instead. Requests are
 * mocked, so the tests can count them and choose their answers, and fake timers control how long a
 * scene counts as running. Cards are mounted with a router because a room tile navigates.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, type Component } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { apiJson, apiSend } from '@/core/transport'
import {
  normalizeArea,
  normalizeDevice,
  normalizeRoom,
  normalizeScene,
} from '@/devices/model/normalizers'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import DeviceButton from '@/devices/widgets/DeviceButton.vue'
import UiCheckbox from '@/ui/UiCheckbox.vue'
import UiSelect from '@/ui/UiSelect.vue'
import type { WidgetConfig } from '../types'
import DeviceListCard from './DeviceListCard.vue'
import DeviceListConfig from './DeviceListConfig.vue'
import { columnsFor } from './lists/listSettings'
import RoomCard from './rooms/RoomCard.vue'
import RoomListCard from './rooms/RoomListCard.vue'
import RoomListCardConfig from './rooms/RoomListCardConfig.vue'
import SceneCard from './scenes/SceneCard.vue'
import SceneConfig from './scenes/SceneConfig.vue'

vi.mock('@/core/transport', () => ({ apiJson: vi.fn(async () => []), apiSend: vi.fn() }))
// Picture addresses pass through unchanged, so a test can compare `src` with the address in the
// record.
vi.mock('@/shell/pictures', () => ({ hubPictureUrl: (address?: string) => address ?? null }))

/**
 * The position gives the device its id: `d0` and `d1` are lights in the hall, and `d2` to `d6` are
 * in the attic.
 */
const deviceTypes = ['light', 'light', 'lock', 'light', 'cover', 'sensor', 'light']

beforeEach(() => {
  vi.useFakeTimers()
  // Clears the recorded calls but keeps the default answer, an empty list. The test of the covers
  // counts all calls, so none may be left from an earlier test.
  vi.mocked(apiJson).mockClear()
  // Keeps the expected error of a failing scene out of the test output.
  vi.spyOn(console, 'error').mockReturnValue()
  setActivePinia(createPinia())
  const entities = useEntitiesStore()
  entities.loaded = true
  entities.addArea(normalizeArea({ id: 'ground', areaName: 'Ground Floor', icon: 'ground-floor' }))
  // The attic has a cover and the hall has none, so only the hall's images need to be requested.
  entities.addRoom(normalizeRoom({ id: 'attic', roomName: 'Attic', coverImageUrl: '/attic' }))
  entities.addRoom(normalizeRoom({ id: 'hall', roomName: 'Hall', areaId: 'ground' }))
  deviceTypes.forEach((deviceType, index) =>
    entities.addDevice(
      normalizeDevice({
        id: `d${index}`,
        deviceName: `Device ${index}`,
        shortName: 'Short',
        deviceType,
        deviceControl: deviceType,
        sortOrder: index,
        roomId: index < 2 ? 'hall' : 'attic',
      }),
    ),
  )
})
afterEach(() => vi.useRealTimers())

/**
 * The memory history keeps navigation apart from the page's address. The routes only need to exist
 * for their names and paths; `RoomCard` merely fills the required `component`, as nothing renders
 * a router view here.
 */
function show(component: Component, config: WidgetConfig, more: object = {}) {
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/rooms/:id', name: 'RoomDetail', component: RoomCard },
      { path: '/:rest(.*)', name: 'NotFound', component: RoomCard },
    ],
  })
  return mount(component, {
    props: { widget: {}, config, ...more },
    global: { plugins: [router] },
  })
}
const shownDevices = (config: WidgetConfig) =>
  show(DeviceListCard, config)
    .findAllComponents(DeviceButton)
    .map((tile) => tile.props('device').id)

// Without settings, six of the seven devices are shown. Chosen ids win over `deviceTypes`, keep
// their own order and skip `gone`. `ground` finds the hall's devices through its area, and
// `kitchen, ATTIC` needs only one term to match, in any case. A filter that matches nothing gives
// an empty card, not all devices.
test.each<[WidgetConfig, string[]]>([
  [{}, ['d0', 'd1', 'd2', 'd3', 'd4', 'd5']],
  [{ maxDevices: 2 }, ['d0', 'd1']],
  [{ deviceIds: ['d4', 'gone', 'd1'], deviceTypes: ['lock'] }, ['d4', 'd1']],
  [{ deviceTypes: ['lock', 'cover'] }, ['d2', 'd4']],
  [{ filterByCategory: 'ground' }, ['d0', 'd1']],
  [{ filterByCategory: 'kitchen, ATTIC', deviceTypes: ['light'] }, ['d3', 'd6']],
  [{ filterByCategory: 'kitchen' }, []],
])('a device card with %j shows %j', (config, ids) => {
  expect(shownDevices(config)).toEqual(ids)
})

test('tiles are arranged in a square, with three columns at most', () => {
  // For 5 tiles the root is about 2.24, rounded up to 3 columns. For 30 it would be 6, which the
  // maximum cuts to 3.
  expect([1, 2, 4, 5, 9, 30].map((count) => columnsFor(count))).toEqual([1, 2, 2, 3, 3, 3])
})

const settingsOf = (form: ReturnType<typeof show>) =>
  (form.vm as unknown as { localConfig: WidgetConfig }).localConfig
/**
 * Emits the event of the form's first select directly, so no menu has to be opened.
 */
const choose = (form: ReturnType<typeof show>, mode: string) =>
  form.getComponent(UiSelect).vm.$emit('update:modelValue', mode)

test('the form filters devices by one setting at a time', async () => {
  const form = show(DeviceListConfig, { deviceIds: ['d1'], col: 2 })
  expect(form.getComponent(UiSelect).text()).toContain('Specific devices')
  choose(form, 'type')
  await flushPromises()
  // Changing the mode empties `deviceIds`, and the unrelated `col` stays. The mode is already
  // `type` although no type is chosen yet.
  expect(settingsOf(form)).toEqual({ deviceIds: [], deviceTypes: [], col: 2 })

  const lock = form.findAllComponents(UiCheckbox).find((box) => box.props('label') === 'Lock')!
  lock.vm.$emit('update:modelValue', true)
  expect(settingsOf(form).deviceTypes).toEqual(['lock'])
  // With the only type unticked, no filter is left, so the field goes back to all devices.
  lock.vm.$emit('update:modelValue', false)
  await flushPromises()
  expect(form.getComponent(UiSelect).text()).toContain('All devices')
})

test('chosen devices keep their order, and are offered again when they are removed', async () => {
  const dashboardData = { devices: useEntitiesStore().devices.slice(0, 3) }
  const form = show(DeviceListConfig, { deviceIds: ['d2', 'gone'] }, { dashboardData })
  // Searches again on each call, because the buttons change with every choice. The pattern leaves
  // out buttons whose text doesn't start with `Device`, such as the one labelled Remove.
  const offered = () => form.findAll('button').filter((item) => /^Device/.test(item.text()))
  expect(offered().map((item) => item.text())).toEqual(['Device 0', 'Device 1'])
  await offered()[1]!.trigger('click')
  // The id `gone`, which belongs to no device, disappears from the setting when a device is added.
  expect(settingsOf(form).deviceIds).toEqual(['d2', 'd1'])
  await offered()[0]!.trigger('click')
  expect(form.text()).toContain('All devices selected')
  // `get` takes the first match, which belongs to `d2`, the first chosen device. The order is then
  // `d1`, `d0`.
  await form.get('[aria-label=Remove]').trigger('click')
  expect(settingsOf(form).deviceIds).toEqual(['d1', 'd0'])
  expect(offered().map((item) => item.text())).toEqual(['Device 2'])
})

test('a room card shows its room, and nothing if the room was deleted', async () => {
  // The header counts both devices of the room, although `maxDevices` lets only one tile appear.
  const card = show(RoomCard, { roomId: 'hall', maxDevices: 1 })
  expect(card.get('header').text()).toBe('Hall2 devices')
  expect(card.findAllComponents(DeviceButton)).toHaveLength(1)
  useEntitiesStore().removeRoom('hall')
  await flushPromises()
  expect(card.find('section').exists()).toBe(false)
  expect(show(RoomCard, {}).text()).toContain('No room selected')
})

test('a card of rooms loads the missing covers, and a click opens a room', async () => {
  // Answers only the first request. The `layout` image comes first, to show that the type decides
  // and not the position.
  vi.mocked(apiJson).mockResolvedValueOnce([
    { imageType: 'layout', imageUrl: '/plan' },
    { imageType: 'cover', imageUrl: '/hall' },
  ])
  const card = show(RoomListCard, { title: 'All' })
  await flushPromises()
  expect(vi.mocked(apiJson).mock.calls).toEqual([['/rooms/hall/images']])
  expect(card.findAll('img').map((picture) => picture.attributes('src'))).toEqual([
    '/hall',
    '/attic',
  ])

  // The home was loaded again, without the cover.
  const loseCover = () => useEntitiesStore().updateRoom('hall', { coverImageUrl: undefined })
  const cover = () => card.get('img').attributes('src')
  vi.mocked(apiJson).mockResolvedValueOnce([{ imageType: 'cover', imageUrl: '/new' }])
  loseCover()
  // One tick lets the watcher run, but the new request isn't answered yet. So the old cover must
  // come from the addresses that `useMissingCovers` remembers.
  await nextTick()
  expect(cover()).toBe('/hall')
  await flushPromises()
  expect(cover()).toBe('/new')
  // The cover was deleted meanwhile. A room without a cover isn't requested again.
  loseCover()
  // No single answer is prepared now, so the default empty list says that the hall has no cover.
  // Only the attic's picture is left.
  await flushPromises()
  expect(cover()).toBe('/attic')
  loseCover()
  await flushPromises()
  // The three requests gave `/hall`, `/new` and the empty list. The last loss causes none, because
  // an empty address is remembered for the hall.
  expect(apiJson).toHaveBeenCalledTimes(3)

  const tiles = card.findAll('button')
  expect(tiles.map((tile) => tile.text())).toEqual([
    'HallGround Floor • 2 devices',
    'Attic5 devices',
  ])
  await tiles[0]!.trigger('click')
  await flushPromises()
  expect(card.vm.$router.currentRoute.value.path).toBe('/rooms/hall')

  // The name of the chosen area replaces the title, and its stored icon `ground-floor` is drawn as
  // `home`.
  await card.setProps({ config: { title: 'All', areaId: 'ground' } })
  expect(card.get('h2').text()).toBe('Ground Floor')
  expect(card.get('h2 [data-icon]').attributes('data-icon')).toBe('home')
  expect(card.findAll('button')).toHaveLength(1)
})

test('the form of the rooms card returns only the two settings that it edits', () => {
  // `roomIds` and `col` are dropped, unlike in the forms that keep unknown settings. The empty
  // `areaId` becomes undefined, and the missing limit becomes 6.
  expect(settingsOf(show(RoomListCardConfig, { areaId: '', roomIds: ['hall'], col: 1 }))).toEqual({
    areaId: undefined,
    maxRooms: 6,
  })
})

/**
 * The first four scenes have the category, and `Party` has none, so a filter by category can't
 * find it.
 */
const scenes = ['Dawn', 'Noon', 'Dusk', 'Night', 'Party'].map((sceneName, index) =>
  normalizeScene({ id: sceneName, sceneName, category: index > 3 ? undefined : 'Time of Day' }),
)
const sceneCard = (config: WidgetConfig) =>
  show(SceneCard, { showIcons: false, ...config }, { dashboardData: { scenes } })

// Chosen ids win over the filter, or `Party` would be missing. They appear in the order of the
// scenes, not of `sceneIds`, which differs from the device card. `DAY` matches the category in any
// case.
test.each<[WidgetConfig, string[]]>([
  [{}, ['Dawn', 'Noon', 'Dusk', 'Night']],
  [{ sceneIds: ['Party', 'Noon'], sceneFilter: 'time' }, ['Noon', 'Party']],
  [{ sceneFilter: 'DAY', maxScenes: 2 }, ['Dawn', 'Noon']],
])('a scene card with %j shows %j', (config, names) => {
  expect(
    sceneCard(config)
      .findAll('button')
      .map((item) => item.text()),
  ).toEqual(names)
})

test('a scene cannot be started again while it runs, except after a failure', async () => {
  const card = sceneCard({})
  const dawn = card.findAll('button')[0]!
  const isBusy = () => dawn.attributes('aria-disabled') === 'true'
  // The first click isn't awaited, so the second arrives while the scene is still running. Only
  // one request may be sent.
  void dawn.trigger('click')
  await dawn.trigger('click')
  expect(vi.mocked(apiSend).mock.calls).toEqual([['POST', '/scenes/Dawn/execute']])
  // A started scene stays busy for 2000 ms. The checks at 1900 and 2100 ms lie on either side of
  // that.
  await vi.advanceTimersByTimeAsync(1900)
  expect(isBusy()).toBe(true)
  await vi.advanceTimersByTimeAsync(200)
  expect(isBusy()).toBe(false)

  // A failure must free the button at once, so no timer is advanced here.
  vi.mocked(apiSend).mockRejectedValueOnce(new Error('Out of reach'))
  await dawn.trigger('click')
  await flushPromises()
  expect(isBusy()).toBe(false)
})

test('choosing to show all scenes clears the list of chosen ones', async () => {
  const form = show(SceneConfig, { sceneIds: ['Dawn'] }, { dashboardData: { scenes } })
  const tickedBoxes = form.findAllComponents(UiCheckbox).filter((box) => box.props('modelValue'))
  // The second ticked box isn't stored in the settings; it is on by default.
  expect(tickedBoxes.map((box) => box.props('label'))).toEqual(['Dawn', 'Show scene icons'])
  choose(form, 'all')
  await flushPromises()
  expect(settingsOf(form).sceneIds).toEqual([])
})
