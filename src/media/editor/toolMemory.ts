import { reactive } from 'vue'

/** Settings of the tools that stay the same for the next picture. */
export const toolMemory = reactive({
  /** Width divided by height of a new crop frame. 0 means that any proportions are allowed. */
  cropRatio: 0,
  isSizeLocked: true,
})
