/*
 * Mounts the real note editor and checks the HTML that it hands back after edits, pastes and
 * changes of its prop. Each test starts with `open`, which returns the editor for running commands
 * and `text` for reading the current HTML. A command changes the document at once, but the HTML
 * can follow later, so the tests poll for it with `vi.waitFor`. Positions count the start of a
 * block as one step, so 1 is the beginning of the first paragraph's text.
 */
import type { Editor } from '@tiptap/vue-3'
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import NoteEditor from './NoteEditor.vue'

async function open(modelValue: string) {
  // Feeds every emitted text back into the prop, as `v-model` does in a parent, so `text` returns
  // the latest HTML.
  const wrapper = mount(NoteEditor, {
    props: { modelValue, 'onUpdate:modelValue': (html) => wrapper.setProps({ modelValue: html }) },
  })
  await vi.waitFor(() => wrapper.get('.tiptap'))
  const { editor } = wrapper.get('.tiptap').element as Element & { editor: Editor }
  return { editor, text: () => wrapper.props('modelValue'), wrapper }
}

test('a key press serializes the text only once, and without the data of its pictures', async () => {
  const photo = '<img src="data:image/png;base64,AAAA">'
  const drawing = '<img src="data:image/svg+xml,&lt;svg id=&quot;a&amp;b&quot;/&gt;" alt="0">'
  const { editor, text } = await open(`<p>Boots</p>${photo}<blockquote>${drawing}</blockquote>`)
  // The document is turned into HTML by reading `innerHTML`, so the calls of this getter count how
  // often that happens.
  const writtenOut = vi.spyOn(Element.prototype, 'innerHTML', 'get')
  editor.commands.insertContentAt(1, 'Red ')
  await vi.waitFor(() => expect(text()).toContain('Red'))
  const outputs = writtenOut.mock.results.map(({ value }) => value as string)
  writtenOut.mockRestore()
  // The entities in the drawing's address must come back unchanged, although addresses are
  // inserted after serializing. The editor itself adds the empty paragraph at the end.
  expect(text()).toBe(`<p>Red Boots</p>${photo}<blockquote>${drawing}</blockquote><p></p>`)
  expect(outputs).toHaveLength(1)
  expect(outputs[0]).not.toContain('data:')
})

test('undo doesn’t revert changes that came from the hub', async () => {
  const { editor, text, wrapper } = await open('<p>White</p>')
  await wrapper.setProps({ modelValue: '<p>White, green</p>' })
  editor.commands.insertContentAt(1, 'Blue, ')
  await vi.waitFor(() => expect(text()).toBe('<p>Blue, White, green</p>'))
  // Undoes everything that can be undone. If the hub's change were in the history, this would go
  // back to "White".
  while (editor.can().undo()) editor.commands.undo()
  expect(editor.getText()).toBe('White, green')
})

// Each row has a title, the stored HTML and the HTML after a "!" was appended. The stored HTML
// must end in a block of text, because the mark goes there.
test.each([
  [
    'is kept in notes that were written here',
    '<p>  2 eggs</p><pre><code>a\n  b</code></pre><p>250 g   flour</p>\n',
    '<p>  2 eggs</p><pre><code>a\n  b</code></pre><p>250 g   flour!</p>',
  ],
  [
    'is kept in plain text',
    'From <Ana@home.example>\nEggs\n  brown\n',
    '<p>From <br>Eggs<br>  brown!</p>',
  ],
  [
    'isn’t added by the indented HTML of other programs',
    '<ul>\r\n    <li>Eggs\r\n        <ul>\r\n            <li>brown</li>\r\n        </ul>\r\n    </li>\r\n</ul>\r\n<p>Milk<br />\r\nFlour</p>',
    '<ul><li><p>Eggs</p><ul><li><p>brown</p></li></ul></li></ul><p>Milk<br>Flour!</p>',
  ],
  [
    'between two elements separates words, and lines of code',
    '<pre><code><span>if (a)</span>\n<span>b()</span></code></pre>\n<p><b>Anna</b>\n<i>now</i></p>',
    '<pre><code>if (a)\nb()</code></pre><p><strong>Anna</strong> <em>now!</em></p>',
  ],
  [
    'beside a line across the page adds no line',
    '<b>Milk</b>\n<hr>\n<i>Eggs</i>',
    '<p><strong>Milk</strong></p><hr><p><em>Eggs!</em></p>',
  ],
  [
    'between the rows of a table separates lines',
    '<table>\n  <tr>\n    <td>Eggs</td>\n    <td>6</td>\n  </tr>\n  <tr>\n    <td>Milk</td>\n    <td>2</td>\n  </tr>\n</table>',
    '<p>Eggs \u20036</p><p>Milk \u20032!</p>',
  ],
])('white space %s', async (_, stored, edited) => {
  const { editor, text, wrapper } = await open(stored)
  // The last position of the document is behind its last block, so one step before it is the end
  // of that block's text.
  const appendMark = () => editor.commands.insertContentAt(editor.state.doc.content.size - 1, '!')
  appendMark()
  await vi.waitFor(() => expect(text()).toBe(edited))
  // The first round tests the content that the editor starts with, this one content that arrives
  // later through the prop.
  await wrapper.setProps({ modelValue: '' })
  await wrapper.setProps({ modelValue: stored })
  appendMark()
  await vi.waitFor(() => expect(text()).toBe(edited))
})

test('text that is moved out of a code block keeps its line breaks', async () => {
  const { editor, text } = await open('<pre><code>a\n\n  b</code></pre>')
  editor.chain().setTextSelection(2).toggleBulletList().run()
  await vi.waitFor(() => expect(text()).toContain('<li><p>a<br><br>  b</p></li>'))
})

test('a click into a note doesn’t change its HTML', async () => {
  const stored = '<ul>\n  <li>Milk</li>\n</ul>'
  const { editor, text } = await open(stored)
  editor.commands.setTextSelection(3)
  // The list and an empty paragraph that the editor added: the document already differs from the
  // stored HTML, yet selecting text must not emit it.
  expect(editor.state.doc.childCount).toBe(2)
  await flushPromises()
  expect(text()).toBe(stored)
})

const GAP = '\u2003'
// A gap stands before each cell that follows another one-line cell, so an empty cell leaves two
// gaps in a row. In the email, the first cell has two paragraphs and becomes a block, so "Anna"
// gets no gap.
test.each([
  [
    'from a web page',
    '<table><tr><td>041 555 017</td><td>2nd floor</td></tr><tr><td>041 555 018</td><td>Attic</td></tr></table>',
    `<p>041 555 017${GAP}2nd floor</p><p>041 555 018${GAP}Attic</p>`,
  ],
  [
    'from a text document, with a bold heading',
    '<table><thead><tr><th style="font-weight: bold"><p>Room</p></th><th><div><p>m²</p></div></th></tr></thead><tbody><tr><td><p>Attic</p></td><td><p>24</p></td></tr></tbody></table>',
    `<p><strong>Room</strong>${GAP}m²</p><p>Attic${GAP}24</p>`,
  ],
  [
    'from a spreadsheet, with an empty cell',
    '<table><tr><td>Attic</td><td><br></td><td>24</td></tr></table>',
    `<p>Attic${GAP}${GAP}24</p>`,
  ],
  [
    'that is the layout of an email',
    '<table><tr><td><p>Dear all,</p><p>see you</p></td><td>Anna</td><td><ul><li>Tent</li></ul></td></tr></table>',
    `<p>Dear all,</p><p>see you</p><p>Anna</p><ul><li><p>Tent</p></li></ul>`,
  ],
])('a pasted table %s is converted to lines', async (_, table, lines) => {
  const { editor, text } = await open('')
  editor.view.pasteHTML(table, new Event('paste') as ClipboardEvent)
  await vi.waitFor(() => expect(text()).not.toBe(''))
  // Ignores empty paragraphs at the end, which aren't part of the converted table.
  expect(text()?.replace(/(<p><\/p>)+$/, '')).toBe(lines)
})
