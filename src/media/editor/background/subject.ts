import type { InferenceSession } from 'onnxruntime-web/wasm'
import { singleFlight } from '@/core/async'
import { drawOnCanvas, resized } from '../bitmap'
import { maskOf, planesOf } from './planes'

/** The width and height of the input, for models that accept any size. */
const USUAL_SIDE = 1024

/**
 * The library that runs the model. It is large, so it is loaded only when needed. `env.wasm.proxy`
 * below makes it run in a worker, so that the page doesn't freeze while the model works for
 * seconds.
 */
const runtime = () => import('onnxruntime-web/wasm')

let session: InferenceSession | undefined

const prepare = singleFlight(async (address: string) => {
  if (session) return session
  const { env, InferenceSession } = await runtime()
  env.wasm.proxy = true
  env.wasm.numThreads = 1
  const answer = await fetch(address)
  if (!answer.ok) throw new Error(`The model could not be downloaded: ${answer.status}`)
  return (session = await InferenceSession.create(new Uint8Array(await answer.arrayBuffer())))
})

/** Returns a mask that is opaque where the model sees the main subject of the picture. */
export async function findSubject(picture: HTMLCanvasElement, address: string) {
  const model = await prepare(address)
  const [input] = model.inputMetadata
  const [height, width] = (input?.isTensor ? input.shape.slice(-2) : []).map(Number)
  const size = { width: width || USUAL_SIDE, height: height || USUAL_SIDE }

  const { data } = resized(picture, size)
    .getContext('2d')!
    .getImageData(0, 0, size.width, size.height)
  const { Tensor } = await runtime()
  const planes = new Tensor('float32', planesOf(data), [1, 3, size.height, size.width])
  const answer = await model.run({ [model.inputNames[0]!]: planes })
  const values = answer[model.outputNames[0]!]!
  const [maskHeight = 0, maskWidth = 0] = values.dims.slice(-2)
  const pixels = maskOf((await values.getData()) as Float32Array, maskWidth * maskHeight)
  return drawOnCanvas({ width: maskWidth, height: maskHeight }, (context) =>
    context.putImageData(new ImageData(pixels, maskWidth, maskHeight), 0, 0),
  )
}
