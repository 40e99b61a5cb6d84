/*
 * Holds the working state of the editor for one picture and connects the scene with the slow steps
 * around it: reading, importing, cutting out and encoding. Those steps share one helper, which
 * takes a token from `latest`, sets `busy` and applies a result only while its token is still the
 * newest. Quick edits bypass the helper and change the scene at once. Loading starts on mount, and
 * a finished save hands the encoded picture to `onSaved`.
 */
import { onBeforeUnmount, onMounted, ref } from 'vue'
import { latestWins } from '@/core/async'
import { useToast } from '@/shell/useToast'
import { encodeCanvas, readBitmap, freeBitmap, type PictureChange } from './bitmap'
import type { Box } from './geometry'
import { Scene } from './Scene'
import type { EditedImage, ImageEditorOptions, ImageSource } from './useImageEditor'

/** The slow actions. Each has a text for the log and one for the user, in case it fails. */
const slowActions = {
  load: ['Failed to load image into editor:', 'The picture could not be loaded'],
  import: ['Failed to import image:', 'This file could not be read as a picture'],
  removeBackground: ['Background removal failed:', 'The background could not be removed'],
  save: ['Failed to save edited image:', 'The picture could not be saved'],
} as const

/** The state of the editor for one picture, from opening it until it is saved or cancelled. */
export function useEditing(
  source: ImageSource | null,
  options: ImageEditorOptions,
  onSaved: (result: EditedImage) => void,
) {
  const scene = new Scene()
  const format = ref(options.outputFormat ?? 'jpeg')
  const busy = ref<keyof typeof slowActions | null>(null)
  const isChanged = ref(false)
  const toast = useToast()
  /**
   * Drops the result of a slow action if the picture was loaded again, or the editor closed, in the
   * meantime.
   */
  const latest = latestWins()

  async function runSlowAction<T>(
    kind: keyof typeof slowActions,
    prepare: () => Promise<T>,
    onResult: (it: T) => void,
  ) {
    // Taking a new token makes the previous one stale. `importLayer` and `load` don't check
    // `busy`, so they can overtake an action that is still running.
    const isLatest = latest()
    busy.value = kind
    try {
      const result = await prepare()
      // This runs inside the `try`, so an error thrown while the result is applied is logged and
      // shown like a failed action.
      if (isLatest()) onResult(result)
    } catch (error) {
      const [log, message] = slowActions[kind]
      console.error(log, error)
      if (isLatest()) toast.error(message)
    } finally {
      // An overtaken action must not clear `busy`, because by now it belongs to the newer one.
      if (isLatest()) busy.value = null
    }
  }

  async function load() {
    format.value = options.outputFormat ?? 'jpeg'
    scene.clear()
    isChanged.value = false
    if (source === null) return
    await runSlowAction(
      'load',
      () => readBitmap(source),
      (bitmap) => scene.replace(bitmap),
    )
  }

  const importLayer = (file: File) =>
    runSlowAction(
      'import',
      () => readBitmap(file),
      (bitmap) => {
        scene.addLayer(bitmap)
        isChanged.value = true
      },
    )

  /** Applies a change to the picture. Returns false if that failed. */
  function edit(change: PictureChange, part?: Box): boolean {
    if (!scene.picture) return false
    try {
      scene.replace(change(scene.picture), part)
      // Set only after `replace` has succeeded, so a failed edit doesn't mark the picture as
      // changed.
      isChanged.value = true
      return true
    } catch (error) {
      console.error('Failed to edit image:', error)
      toast.error('The picture would become too large for this device')
      return false
    }
  }

  async function removeBackground() {
    const { picture } = scene
    if (!picture || busy.value) return
    // The module is loaded only when it is needed. Since the import is part of the slow action, a
    // failed download is reported like a failed removal.
    const cutOut = async () => (await import('./background/cutOut')).cutOut(picture)
    await runSlowAction('removeBackground', cutOut, (result) => {
      // A refusal is an answer, not an error: picture, format and `isChanged` stay as they are.
      if ('refusal' in result) return toast.info(result.refusal)
      // JPEG has no transparency, so the removed background would be lost in that format.
      format.value = 'png'
      scene.replace(result.bitmap)
      isChanged.value = true
    })
  }

  async function save() {
    if (!scene.picture || busy.value) return
    // Read once, so that the background colour, the encoding and the reported format agree even if
    // the user switches the format meanwhile.
    const outputFormat = format.value
    const encode = async () => {
      const canvas = scene.flatten(
        options.maxOutputSize,
        outputFormat === 'png' ? undefined : '#ffffff',
      )
      const { width, height } = canvas
      const blob = await encodeCanvas(canvas, outputFormat, options.quality)
      freeBitmap(canvas)
      return { blob, width, height, format: outputFormat }
    }
    await runSlowAction('save', encode, onSaved)
  }

  onMounted(load)
  onBeforeUnmount(() => {
    // Must come before `dispose`: an action that finishes later then no longer touches the scene.
    latest.drop()
    scene.dispose()
  })

  return { scene, format, busy, isChanged, load, importLayer, edit, removeBackground, save }
}
