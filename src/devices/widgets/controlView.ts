import { defineAsyncComponent, h, type Component } from 'vue'
import UiSpinner from '@/ui/UiSpinner.vue'

const Loading = () => h('div', { class: 'flex justify-center py-24' }, h(UiSpinner))

/**
 * Loads a control view when it is first opened. If that takes longer than 250 ms, a spinner is
 * shown.
 */
export const lazyControlView = <T extends Component>(loader: () => Promise<{ default: T }>): T =>
  defineAsyncComponent({ loader: loader as never, loadingComponent: Loading, delay: 250 }) as T
