/*
 * Mounts a page that shows the parts of one or both of two lazily loaded Vue files, picked and
 * coloured by the query string.
 */
import '@/ui/ignoreSecondPress'
import '@/ui/theme.css'
import { createApp, defineAsyncComponent, h } from 'vue'
import { createRouter, createWebHashHistory } from 'vue-router'
import KitPage from './KitPage.vue'

/** `?page=fields` shows one page alone, `&theme=pink` and `&dark` set the colours. */
const query = new URLSearchParams(location.search)
const pages = import.meta.glob<{ default: object }>(['./fields.vue', './surfaces.vue'])
/**
 * Without `page` the search text is empty, which every file name includes, so both are shown.
 */
const shown = Object.entries(pages).filter(([file]) => file.includes(query.get('page') ?? ''))

createApp(KitPage, { dark: query.has('dark'), theme: query.get('theme') ?? '' })
  .component('KitParts', () => shown.map(([, load]) => h(defineAsyncComponent(load))))
  .use(createRouter({ history: createWebHashHistory(), routes: [{ path: '/', component: {} }] }))
  .mount('#app')
