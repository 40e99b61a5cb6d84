/*
 * Checks when the icon picker lets Enter through to a form, and that the installed font can draw
 * the offered icons.
 */
import { mount } from '@vue/test-utils'
import { create, type Font } from 'fontkit'
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import IconPicker from './IconPicker.vue'
import { materialIconNames } from './materialIconNames'

test('Enter only submits the form around the field if the shown text is the chosen icon', async () => {
  const picker = mount(IconPicker, {
    props: { label: 'Icon', placeholder: 'home', modelValue: 'bed' },
  })
  const field = picker.get('input')
  // `dispatchEvent` returns false if a listener has called `preventDefault`, which would keep the
  // browser from submitting.
  const isSubmitted = () =>
    field.element.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', cancelable: true }))
  expect(isSubmitted()).toBe(true)
  await field.setValue('sofa')
  expect(isSubmitted()).toBe(false)
})

test('the font has every icon that the picker offers', () => {
  const file = 'node_modules/@material-symbols/font-400/material-symbols-rounded.woff2'
  // A name without an icon is laid out letter by letter, giving several glyphs, and appears in the
  // failed comparison.
  const font = create(readFileSync(file)) as Font
  // The font draws the name of an icon as a single glyph.
  expect(materialIconNames.filter((name) => font.layout(name).glyphs.length > 1)).toEqual([])
})
