import type { Editor } from '@tiptap/vue-3'
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import NoteEditor from './NoteEditor.vue'

async function open(modelValue: string) {
  const wrapper = mount(NoteEditor, {
    props: { modelValue, 'onUpdate:modelValue': (html) => wrapper.setProps({ modelValue: html }) },
  })
  await vi.waitFor(() => wrapper.get('.tiptap'))
  const { editor } = wrapper.get('.tiptap').element as Element & { editor: Editor }
  return { editor, text: () => wrapper.props('modelValue') }
}

test('each key writes the text out once, and never the data of its pictures', async () => {
  const photo = '<img src="data:image/png;base64,AAAA">'
  const drawing = '<img src="data:image/svg+xml,&lt;svg id=&quot;a&amp;b&quot;/&gt;" alt="0">'
  const { editor, text } = await open(`<p>Boots</p>${photo}<blockquote>${drawing}</blockquote>`)
  const writtenOut = vi.spyOn(Element.prototype, 'innerHTML', 'get')
  editor.commands.insertContentAt(1, 'Red ')
  await vi.waitFor(() => expect(text()).toContain('Red'))
  const outputs = writtenOut.mock.results.map(({ value }) => value as string)
  writtenOut.mockRestore()
  expect(text()).toBe(`<p>Red Boots</p>${photo}<blockquote>${drawing}</blockquote><p></p>`)
  expect(outputs).toHaveLength(1)
  expect(outputs[0]).not.toContain('data:')
})
