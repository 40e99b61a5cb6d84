import { Extension, getHTMLFromFragment, getSchema, Node, type JSONContent } from '@tiptap/core'
import Link from '@tiptap/extension-link'
import { DOMParser as ContentParser, type Node as Content } from '@tiptap/pm/model'
import { Transform } from '@tiptap/pm/transform'
import StarterKit from '@tiptap/starter-kit'
import { hubPictureUrl } from '@/shell/pictures'
import { notePictureUrl } from './notePictureUrl'
import { linkAddress } from './links'
import { tablesAsLines } from './tablesAsLines'

/*
 * The elements and attributes that a note can have. Notes are untrusted HTML from any user:
 * everything that isn't allowed here is removed when a note is parsed, so it never reaches the
 * page.
 */

const ALIGNMENTS = ['left', 'center', 'right'] as const
export type Alignment = (typeof ALIGNMENTS)[number]

const Alignments = Extension.create({
  name: 'alignments',
  addGlobalAttributes: () => [
    {
      types: ['paragraph', 'heading'],
      attributes: {
        textAlign: {
          default: 'left',
          parseHTML: ({ style }) => ALIGNMENTS.find((known) => known === style.textAlign) ?? 'left',
          renderHTML: ({ textAlign }) =>
            textAlign === 'left' ? {} : { style: `text-align: ${textAlign}` },
        },
      },
    },
  ],
})

const Picture = Node.create({
  name: 'image',
  group: 'block',
  draggable: true,
  addAttributes: () => ({
    src: { default: null },
    alt: { default: null },
  }),
  parseHTML: () => [
    {
      tag: 'img[src]',
      getAttrs: (element) => (hubPictureUrl(element.getAttribute('src')) ? null : false),
    },
  ],
  renderHTML: ({ HTMLAttributes }) => ['img', HTMLAttributes],
  // Away from home, a picture may need another address than the stored one. Set that address only
  // in the `img` on the screen, so that it isn't saved with the note.
  addNodeView:
    () =>
    ({ node }) => {
      const dom = document.createElement('img')
      dom.alt = node.attrs.alt ?? ''
      void notePictureUrl(node.attrs.src).then((url) => url && (dom.src = url))
      return { dom }
    },
})

const SafeLink = Link.extend({
  addAttributes: () => ({
    href: { default: null, parseHTML: (element) => linkAddress(element.getAttribute('href')) },
  }),
}).configure({
  openOnClick: false,
  defaultProtocol: 'https',
  isAllowedUri: (address) => linkAddress(address) !== null,
  HTMLAttributes: { target: '_blank', rel: 'noopener noreferrer' },
})

const PastedTables = Extension.create({ name: 'pastedTables', transformPastedHTML: tablesAsLines })

export const noteExtensions = [
  StarterKit.configure({ link: false }),
  SafeLink,
  Picture,
  Alignments,
  PastedTables,
]

/** Plain text can also contain something that looks like an element, such as "<anna@home.example>". */
const LINE_ELEMENTS = 'br, hr, p, div, li, th, td, pre, blockquote, h1, h2, h3, h4, h5, h6'

/**
 * Returns true if repeated spaces and indentation belong to a note's text, as in notes that were
 * written here and in plain text. The HTML of other programs can have line breaks and indentation
 * between and within its elements, which browsers show as a single space. The HTML of this editor
 * has line breaks only in code blocks.
 */
function hasOwnWhitespace(html: string): boolean {
  const { body } = new DOMParser().parseFromString(`<body>${html.trim()}`, 'text/html')
  if (!body.querySelector(LINE_ELEMENTS)) return true
  for (const codeBlock of body.querySelectorAll('pre')) codeBlock.remove()
  return !/[\r\n]/.test(body.textContent)
}

const noteSchema = getSchema(noteExtensions)

/**
 * Parses a note for the editor. The editor could parse HTML by itself, but it would remove a line
 * break between two elements, and so join words or lines of code.
 */
export function parseNote(html: string): JSONContent {
  // White space after plain text would become an empty line.
  const page = `<body>${tablesAsLines(html.trimEnd())}`
  const { body } = new DOMParser().parseFromString(page, 'text/html')
  const preserveWhitespace = hasOwnWhitespace(html)
  return ContentParser.fromSchema(noteSchema).parse(body, { preserveWhitespace }).toJSON()
}

const PICTURE_START = '<img src="'

/**
 * Returns the text as HTML. This runs at every key press, and browsers are slow to serialize data
 * URLs of several megabytes. So the pictures are serialized without their addresses, which are
 * inserted afterwards.
 */
export function noteHtml(content: Content): string {
  const addresses: string[] = []
  const { schema } = content.type
  const changed = new Transform(content)
  content.descendants(({ type, attrs, text, marks }, position, parent) => {
    if (type.name === Picture.name) {
      addresses.push(escapeHtml(attrs.src))
      changed.setNodeAttribute(position, 'src', '')
    }
    // Text that was moved out of a code block still contains line breaks. Store them as `<br>`,
    // because `hasOwnWhitespace` would take them for those of another program.
    if (text?.includes('\n') && !parent?.type.spec.code) {
      const parts = text.split(/(\n)/).filter(Boolean)
      const nodes = parts.map((part) =>
        part === '\n'
          ? schema.linebreakReplacement!.create(null, null, marks)
          : schema.text(part, marks),
      )
      changed.replaceWith(position, position + text.length, nodes)
    }
  })
  return getHTMLFromFragment(changed.doc.content, schema)
    .split(PICTURE_START)
    .reduce((before, after, index) => before + PICTURE_START + addresses[index - 1] + after)
}

const escapeHtml = (text: string) =>
  text
    .replaceAll('&', '&amp;')
    .replaceAll('"', '&quot;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
