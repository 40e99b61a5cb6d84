/**
 * Types two kinds of import that TypeScript can't resolve by itself: a virtual module and Vue
 * components.
 */
declare module 'virtual:program-icons' {
  const url: string
  export default url
  /** Several addresses, separated by spaces. */
  export const names: string
}

declare module '*.vue' {
  import type { DefineComponent } from 'vue'
  const component: DefineComponent<object, object, unknown>
  export default component
}
