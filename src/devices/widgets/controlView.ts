import { defineAsyncComponent, h, type Component } from 'vue'
import UiSpinner from '@/ui/UiSpinner.vue'

const Loading = () => h('div', { class: 'flex justify-center py-24' }, h(UiSpinner))

/** The controls of a class, fetched when they are first opened; what takes a moment says so. */
export const controlView = <T extends Component>(loader: () => Promise<{ default: T }>): T =>
  defineAsyncComponent({ loader: loader as never, loadingComponent: Loading, delay: 250 }) as T
