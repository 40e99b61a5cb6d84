import { Extension, Node } from '@tiptap/core'
import Link from '@tiptap/extension-link'
import StarterKit from '@tiptap/starter-kit'
import { hubPictureUrl } from '@/shell/pictures'
import { homePictureUrl } from './homePicture'
import { linkAddress } from './links'

/*
 * What a note can hold. Notes come from everybody at home: whatever isn't named here, attributes
 * included, is dropped when a note is read, so that nothing else ever reaches the page.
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
  // The text keeps the address as it is; only what is shown is read from where this device can.
  addNodeView:
    () =>
    ({ node }) => {
      const dom = document.createElement('img')
      dom.alt = node.attrs.alt ?? ''
      void homePictureUrl(node.attrs.src).then((url) => url && (dom.src = url))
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

export const noteExtensions = [StarterKit.configure({ link: false }), SafeLink, Picture, Alignments]
