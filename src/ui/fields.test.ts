/*
 * Checks how typed text becomes a number, and how the form controls behave when mounted alone or
 * in a small parent component. The tests send DOM events to a control, then compare three things
 * that may differ for a while: the emitted model value, the text or position on display, and any
 * error. Where a test passes `modelValue` as a prop, the value stays as it was until the test
 * itself changes it, so emitted values don't flow back.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { parseNumber, snapToStep } from './numbers'
import UiButton from './UiButton.vue'
import UiNumberField from './UiNumberField.vue'
import UiPasswordField from './UiPasswordField.vue'
import UiSearchField from './UiSearchField.vue'
import UiSelect from './UiSelect.vue'
import UiSlider from './UiSlider.vue'
import UiSwitch from './UiSwitch.vue'
import UiTextField from './UiTextField.vue'

describe('numbers', () => {
  // A comma or a point can be the decimal separator. If both occur, the last one is: "1.234,5" and
  // "1,234.5" both give 1234.5. One that repeats only groups digits, as in "1.234.567". Units and
  // exponents give null instead of a partly read number.
  it.each([
    ['', null],
    ['  ', null],
    ['-', null],
    ['abc', null],
    ['5 kg', null],
    ['1e5', null],
    ['0', 0],
    ['-3', -3],
    ['\u22123', -3],
    ['1,5', 1.5],
    ['1,', 1],
    ['.5', 0.5],
    ['1.234,5', 1234.5],
    ['1,234.5', 1234.5],
    ['1 234 567', 1234567],
    ['1.234.567', 1234567],
  ])('reads %j as %j', (text, value) => expect(parseNumber(text)).toBe(value))

  // The result is both on a step and in the range. 99 by 30 is 3.3 steps, which gives 90 and not
  // the maximum of 100. `toBe` also demands a clean 0.3, where 3 * 0.1 would be
  // 0.30000000000000004.
  it.each([
    [0.31, 0, 1, 0.1, 0.3],
    [99, 0, 100, 30, 90],
    [20.74, 5, 30, 0.5, 20.5],
    [-181, -180, 180, 0.5, -180],
  ])('snaps %d between %d and %d by %d to %d', (value, min, max, step, snapped) =>
    expect(snapToStep(value, min, max, step)).toBe(snapped),
  )
})

describe('UiSearchField', () => {
  it('updates the model before an Enter listener runs', async () => {
    const searched: string[] = []
    const model = ref('')
    const field = mount({
      components: { UiSearchField },
      setup: () => ({ model, search: () => searched.push(model.value) }),
      template: '<UiSearchField v-model="model" @keydown.enter="search" />',
    })
    const input = field.get('input')
    // Not awaited on purpose: the input event is sent at once, and Enter follows before Vue's next
    // tick. The model has to be up to date by then, or `search` would record an empty string.
    void input.setValue('bread')
    await input.trigger('keydown', { key: 'Enter' })
    expect(searched).toEqual(['bread'])
  })
})

describe('UiNumberField', () => {
  it("is null when emptied, and doesn't change the text while the user types", async () => {
    const model = ref<number | null>(21)
    const field = mount({
      components: { UiNumberField },
      setup: () => ({ model }),
      template: '<UiNumberField v-model="model" :max="30" />',
    })
    const input = field.get('input')
    // Sends `input` without `change`, as while the user is still typing. `change` stands for
    // leaving the field.
    const type = async (text: string) => {
      input.element.value = text
      await input.trigger('input')
    }
    await type('')
    expect(model.value).toBeNull()
    // The model is already 2, but the text keeps its comma. Rewriting it to "2" here would make it
    // impossible to type "2,5".
    await type('2,')
    expect([model.value, input.element.value]).toEqual([2, '2,'])
    await type('2,50')
    await input.trigger('change')
    expect([model.value, input.element.value]).toEqual([2.5, '2.5'])

    // A number out of range isn't clamped: the model becomes 31, and the error tells the user.
    await type('31')
    await input.trigger('change')
    expect(model.value).toBe(31)
    expect(field.text()).toContain('At most 30')
    model.value = 5
    await nextTick()
    // The value of an input isn't part of `text()`, so an empty text means that the error is gone.
    expect([input.element.value, field.text()]).toEqual(['5', ''])
  })

  it('shows a range error only after the click that left the field', async () => {
    const field = mount(UiNumberField, { props: { max: 30, modelValue: 31 } })
    const act = (type: string) => window.dispatchEvent(new Event(type))
    const leave = () => field.get('input').trigger('change')
    // In a browser, a click elsewhere sends `mousedown`, then the field's `change`, then
    // `mouseup`. An error that appeared in between could move the clicked button away from the
    // pointer.
    act('mousedown')
    await leave()
    expect(field.text()).toBe('')
    act('mouseup')
    await vi.waitFor(() => expect(field.text()).toBe('At most 30'))

    await field.setProps({ modelValue: 32 })
    expect(field.text()).toBe('')
    act('mousedown')
    // No `mouseup` has followed, but a key press ends the wait too, so the error appears at once.
    act('keydown')
    await leave()
    expect(field.text()).toBe('At most 30')
  })
})

describe('a field', () => {
  it('ignores an Enter that only confirms a word of an input method', async () => {
    for (const component of [UiTextField, UiPasswordField, UiNumberField]) {
      const field = mount(component)
      const press = (keyCode: number, isComposing = false) =>
        field.get('input').trigger('keydown', { key: 'Enter', keyCode, isComposing })
      await press(13, true)
      // This is how Safari reports it.
      await press(229)
      expect(field.emitted('enter')).toBeUndefined()
      await press(13)
      expect(field.emitted('enter')).toHaveLength(1)
    }
  })

  it('connects label, hint and error with its control', async () => {
    const field = mount(UiTextField, {
      props: { label: 'Name', hint: 'As on the door' },
      attrs: { class: 'mt-2', maxlength: 20, 'aria-describedby': 'more' },
    })
    const input = field.get('input')
    // Finds the elements that `aria-describedby` names, in order. The first id, "more", comes from
    // the caller. The second belongs to the note, which shows the error if there is one and
    // otherwise the hint.
    const described = () =>
      input
        .attributes('aria-describedby')
        ?.split(' ')
        .map((id) => field.find(`[id="${id}"]`))
    expect(field.get('label').attributes('for')).toBe(input.attributes('id'))
    expect(described()?.[1]?.text()).toBe('As on the door')
    expect(input.attributes('aria-invalid')).toBeUndefined()
    expect([field.classes('mt-2'), input.attributes('maxlength')]).toEqual([true, '20'])

    await field.setProps({ error: 'Name is taken' })
    expect(described()?.[1]?.text()).toBe('Name is taken')
    expect(input.attributes('aria-invalid')).toBe('true')
  })

  it('shows its model, even if a click changed nothing there', async () => {
    const ask = vi.fn()
    // The listener only records the request and leaves the prop at false, so the switch has to
    // stay off.
    const field = mount(UiSwitch, { props: { modelValue: false, 'onUpdate:modelValue': ask } })
    await field.get('[role=switch]').trigger('click')
    expect(ask).toHaveBeenCalledWith(true)
    expect(field.get('[role=switch]').attributes('aria-checked')).toBe('false')
  })

  it('selects values that are null, empty or false', async () => {
    // With `==`, the values "", false and 0 would all be equal. Each has its own label, so a
    // mix-up shows.
    const options = [null, '', false, 0].map((value) => ({ value, label: `is "${value}"` }))
    for (const { value, label } of options) {
      const field = mount(UiSelect, { props: { options, modelValue: value } })
      expect(field.get('[role=combobox]').text()).toBe(label)
    }
  })
})

describe('UiButton', () => {
  it('ignores clicks while it is loading, and stays focusable', async () => {
    const onClick = vi.fn()
    const button = mount(UiButton, { attrs: { onClick } })
    await button.trigger('click')
    await button.setProps({ loading: true })
    button.element.dispatchEvent(new MouseEvent('click', { bubbles: true }))
    expect(onClick).toHaveBeenCalledTimes(1)
    expect(button.attributes('disabled')).toBeUndefined()
  })
})

describe('UiSlider', () => {
  beforeEach(() => {
    // No real pointer is down in these tests, so there is nothing to capture.
    HTMLElement.prototype.setPointerCapture = () => {}
    vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockReturnValue(
      new DOMRect(0, 0, 228, 44),
    )
  })
  afterEach(() => vi.restoreAllMocks())

  function slider() {
    const wrapper = mount(UiSlider, { props: { modelValue: 50, step: 5 } })
    const bar = wrapper.get('input').element.parentElement!
    const send = (type: string, clientX: number, pointerType: string) =>
      bar.dispatchEvent(new PointerEvent(type, { clientX, pointerType, pointerId: 1 }))
    const moves = () => wrapper.emitted('update:modelValue')?.flat()
    return { wrapper, send, moves, commits: () => wrapper.emitted('commit')?.flat() }
  }

  it('updates the model with each move of the mouse, and commits once on release', async () => {
    const { wrapper, send, moves, commits } = slider()
    send('pointerdown', 14, 'mouse')
    // x = 115 is 50.5 and x = 116 is 51. Both snap to 50 with a step of 5, so the model is updated
    // once. x = 900 lies beyond the end and gives 100.
    send('pointermove', 115, 'mouse')
    send('pointermove', 116, 'mouse')
    send('pointermove', 900, 'mouse')
    // A new model value during the drag doesn't move the handle. It shows only after the release.
    await wrapper.setProps({ modelValue: 35 })
    expect(wrapper.get('input').element.value).toBe('100')
    expect([moves(), commits()]).toEqual([[0, 50, 100], undefined])
    send('pointerup', 900, 'mouse')
    await nextTick()
    expect(commits()).toEqual([100])
    expect(wrapper.get('input').element.value).toBe('35')
  })

  it('keeps its value when a finger only scrolls the page', () => {
    const { send, moves, commits } = slider()
    // A touch changes nothing until it has clearly moved sideways or is lifted, because it may be
    // the start of a scroll.
    send('pointerdown', 20, 'touch')
    send('pointermove', 22, 'touch')
    send('pointercancel', 22, 'touch')
    expect([moves(), commits()]).toEqual([undefined, undefined])

    send('pointerdown', 20, 'touch')
    send('pointermove', 214, 'touch')
    // The browser takes the touch over after the value has changed, so the slider emits the old
    // value 50 again and commits nothing.
    send('pointercancel', 214, 'touch')
    expect([moves(), commits()]).toEqual([[100, 50], undefined])

    send('pointerdown', 14, 'touch')
    send('pointerup', 14, 'touch')
    expect([moves(), commits()]).toEqual([[100, 50, 0], [0]])
  })

  it('commits after each key press', async () => {
    const { wrapper, moves, commits } = slider()
    await wrapper.get('input').setValue(55)
    await wrapper.get('input').trigger('change')
    expect([moves(), commits()]).toEqual([[55], [55]])
  })
})
