import type { InferenceSession } from 'onnxruntime-web/wasm'
import { singleFlight } from '@/core/async'
import { drawOnCanvas, resizeBitmap } from '../bitmap'
import { toMaskPixels, toModelInput } from './modelPixels'

/** The width and height of the input, for models that accept any size. */
const DEFAULT_SIDE = 1024

/** The library that runs the model. It is large, so it is loaded only when needed. */
const loadRuntime = () => import('onnxruntime-web/wasm')

let session: InferenceSession | undefined

const loadModel = singleFlight(async (address: string) => {
  if (session) return session
  const { env, InferenceSession } = await loadRuntime()
  // Run the model in a worker, because it works for seconds and would freeze the page.
  env.wasm.proxy = true
  env.wasm.numThreads = 1
  const response = await fetch(address)
  if (!response.ok) throw new Error(`The model could not be downloaded: ${response.status}`)
  return (session = await InferenceSession.create(new Uint8Array(await response.arrayBuffer())))
})

/** Returns a mask that is opaque where the model sees the main subject of the picture. */
export async function findSubject(picture: HTMLCanvasElement, address: string) {
  const model = await loadModel(address)
  const [input] = model.inputMetadata
  const [height, width] = (input?.isTensor ? input.shape.slice(-2) : []).map(Number)
  const size = { width: width || DEFAULT_SIDE, height: height || DEFAULT_SIDE }

  const { data } = resizeBitmap(picture, size)
    .getContext('2d')!
    .getImageData(0, 0, size.width, size.height)
  const { Tensor } = await loadRuntime()
  const planes = new Tensor('float32', toModelInput(data), [1, 3, size.height, size.width])
  const outputs = await model.run({ [model.inputNames[0]!]: planes })
  const values = outputs[model.outputNames[0]!]!
  const [maskHeight = 0, maskWidth = 0] = values.dims.slice(-2)
  const pixels = toMaskPixels((await values.getData()) as Float32Array, maskWidth * maskHeight)
  return drawOnCanvas({ width: maskWidth, height: maskHeight }, (context) =>
    context.putImageData(new ImageData(pixels, maskWidth, maskHeight), 0, 0),
  )
}
