/*
 * Tests sorting by arrow keys and by the move buttons, within one list and between lists of a
 * group. The lists don't keep the order themselves: they emit the new items, the host stores them
 * and passes them back, and the tests read the host's order. The lists are attached to the
 * document because an element outside it can't get the focus.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { h, nextTick, ref, type Component } from 'vue'
import UiSortableList from './UiSortableList.vue'

function mountList() {
  // A ref, so that the new order renders the list again.
  const items = ref(['Kitchen', 'Hall', 'Attic'].map((name) => ({ id: name, name })))
  const disabled = ref(false)
  const wrapper = mount(
    () =>
      h(UiSortableList as Component, {
        modelValue: items.value,
        'onUpdate:modelValue': (next: typeof items.value) => (items.value = next),
        label: 'name',
        disabled: disabled.value,
      }),
    { attachTo: document.body },
  )
  return {
    wrapper,
    disabled,
    names: () => items.value.map(({ name }) => name).join(),
    // Finds the handle by the item's name in its label, wherever the item is now.
    handle: (name: string) => wrapper.get(`[data-handle][aria-label*="${name}"]`),
    list: wrapper.getComponent(UiSortableList as Component),
  }
}

it('moves an item with the arrow keys and keeps the focus on it', async () => {
  const { wrapper, names, handle, list } = mountList()
  const kitchen = handle('Kitchen')
  ;(kitchen.element as HTMLElement).focus()
  // Each step starts from the order that the one before left. The first `up` and the third `down`
  // are at an end of the list and change nothing.
  const steps = [
    ['up', 'Kitchen,Hall,Attic'],
    ['down', 'Hall,Kitchen,Attic'],
    ['down', 'Hall,Attic,Kitchen'],
    ['down', 'Hall,Attic,Kitchen'],
    ['home', 'Kitchen,Hall,Attic'],
    ['end', 'Hall,Attic,Kitchen'],
  ]
  for (const [key, expected] of steps) {
    await kitchen.trigger(`keydown.${key}`)
    expect(names(), key).toBe(expected)
    // It must be the same element as before the move, not a new one with the same label.
    expect(document.activeElement).toBe(kitchen.element)
  }
  expect(wrapper.get('[role=status]').text()).toBe('Kitchen: 3 of 3')
  // Six keys were pressed, but the two at an end of the list emit nothing.
  expect(list.emitted('moved')).toHaveLength(4)
  expect(list.emitted('moved')![0]).toEqual([
    { item: { id: 'Kitchen', name: 'Kitchen' }, from: 0, to: 1, byKeyboard: true },
  ])
  wrapper.unmount()
})

it('has move buttons for screen readers, and moves nothing while disabled', async () => {
  const { wrapper, names, disabled, handle } = mountList()
  const up = wrapper.findAll('button').find((button) => button.text() === 'Move Attic up')!
  await up.trigger('click')
  expect(names()).toBe('Kitchen,Attic,Hall')

  disabled.value = true
  await nextTick()
  // Attic is in the middle and could move down, so only `disabled` can hold it back.
  await handle('Attic').trigger('keydown.down')
  expect(names()).toBe('Kitchen,Attic,Hall')
  wrapper.unmount()
})

it('moves an item to the next list of its group when it is moved past the end', async () => {
  // The order of the keys is the order of the lists on the page: Hall comes before Attic, which
  // starts empty.
  const rooms = ref({ Hall: ['Lamp', 'Bell'], Attic: [] as string[] })
  const told: unknown[] = []
  const wrapper = mount(
    () =>
      Object.entries(rooms.value).map(([name, names]) =>
        h(UiSortableList as Component, {
          name,
          group: 'devices',
          label: 'id',
          modelValue: names.map((id) => ({ id })),
          'onUpdate:modelValue': (next: { id: string }[]) =>
            Object.assign(rooms.value, { [name]: next.map(({ id }) => id) }),
          onMoved: ({ item, ...change }: { item: { id: string } }) =>
            told.push([name, item.id, change]),
        }),
      ),
    { attachTo: document.body },
  )
  const handle = (name: string) => wrapper.get(`[data-handle][aria-label*="${name}"]`)
  // Bell is last in Hall, so `down` takes it over to Attic.
  await handle('Bell').trigger('keydown.down')
  await flushPromises()
  expect(rooms.value).toEqual({ Hall: ['Lamp'], Attic: ['Bell'] })
  // The handle is looked up again, because the item is now in another list.
  expect(document.activeElement).toBe(handle('Bell').element)
  // Attic is the last list, so this press does nothing. The `up` after it moves Bell back to the
  // end of Hall.
  await handle('Bell').trigger('keydown.down')
  await handle('Bell').trigger('keydown.up')
  await flushPromises()
  expect(rooms.value).toEqual({ Hall: ['Lamp', 'Bell'], Attic: [] })
  expect(document.activeElement).toBe(handle('Bell').element)
  // The list that receives the item reports the move, with -1 as `from` because the item wasn't in
  // it. The press without effect is missing here.
  expect(told).toEqual([
    ['Attic', 'Bell', { from: -1, to: 0, byKeyboard: true }],
    ['Hall', 'Bell', { from: -1, to: 1, byKeyboard: true }],
  ])
  wrapper.unmount()
})
