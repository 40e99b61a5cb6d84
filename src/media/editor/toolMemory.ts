import { reactive } from 'vue'

/** What the tools keep from one picture to the next. */
export const toolMemory = reactive({
  /** Width by height of a new frame; 0 is free. */
  cropRatio: 0,
  isSizeLocked: true,
})
