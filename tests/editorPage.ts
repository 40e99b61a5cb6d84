import { createPinia } from 'pinia'
import { createApp, h } from 'vue'
import ImageEditorModal from '@/media/editor/ImageEditorModal.vue'
import { useImageEditor } from '@/media/editor/useImageEditor'
import ToastNotifications from '@/shell/ToastNotifications.vue'
import '@/ui/theme.css'

/** The image editor alone, for a test to hand it pictures as a screen does. */
const editor = useImageEditor()
export type Editor = typeof editor

createApp(() => [h(ImageEditorModal), h(ToastNotifications)])
  .use(createPinia())
  .mount(document.body.appendChild(document.createElement('div')))
Object.assign(window, { editor })
