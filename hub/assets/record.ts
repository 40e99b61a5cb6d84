import { writeFileSync } from 'node:fs'
import { launchBrowser } from '../../scripts/browser'
import { toIvf } from './ivf'
import { drawView, FILM_SECONDS, VIEW, viewNames } from '../home/drawings/cameras'

/*
 * Makes the films that the cameras show in their live streams and recordings:
 *   npx tsx hub/assets/record.ts
 * Run it again after the drawings have changed. Each file is a VP8 video in the IVF format.
 */

const FRAMES_PER_SECOND = 12
/**
 * Bits per second. `start` is for the first frame, which is a complete picture. Later frames
 * contain only what moves, so they need less: `open` is for ordinary films, `private` for the
 * pixelated films of cameras in privacy mode.
 */
const BITRATE = { start: 3_000_000, open: 38_000, private: 10_000 }

const browser = await launchBrowser()
const page = await browser.newPage()
// `VideoEncoder` only exists in a secure context, so the page needs an https address.
await page.route('https://recorder.example/', (route) => route.fulfill({ body: '' }))
await page.goto('https://recorder.example/')

for (const name of viewNames) {
  for (const isPrivate of [false, true]) {
    const count = FILM_SECONDS * FRAMES_PER_SECOND
    const pictures = Array.from({ length: count }, (_, frame) =>
      drawView(name, frame / count, isPrivate)
        .toPng()
        .toString('base64'),
    )
    const frames = await page.evaluate(encode, {
      pictures,
      config: { codec: 'vp8', ...VIEW, framerate: FRAMES_PER_SECOND },
      bitrates: [BITRATE.start, isPrivate ? BITRATE.private : BITRATE.open],
    })
    const file = new URL(`${name}${isPrivate ? '-private' : ''}.ivf`, import.meta.url)
    const film = toIvf('VP80', {
      ...VIEW,
      frameMs: 1000 / FRAMES_PER_SECOND,
      frames: frames.map((frame) => Buffer.from(frame, 'base64')),
    })
    writeFileSync(file, film)
    console.log(file.pathname, film.length)
  }
}
await browser.close()

/** Runs in the browser's page, so it can't use anything else from this file. */
async function encode({
  pictures,
  config,
  bitrates,
}: {
  pictures: string[]
  config: VideoEncoderConfig & { framerate: number }
  bitrates: number[]
}) {
  const frames: string[] = []
  const encoder = new VideoEncoder({
    output(chunk) {
      const bytes = new Uint8Array(chunk.byteLength)
      chunk.copyTo(bytes)
      frames.push(btoa(String.fromCharCode(...bytes)))
    },
    error: console.error,
  })
  for (const [index, picture] of pictures.entries()) {
    const bitrate = bitrates[index]
    if (bitrate) encoder.configure({ ...config, bitrate })
    const response = await fetch(`data:image/png;base64,${picture}`)
    const bitmap = await createImageBitmap(await response.blob())
    const frame = new VideoFrame(bitmap, { timestamp: (index * 1e6) / config.framerate })
    encoder.encode(frame, { keyFrame: index === 0 })
    frame.close()
    if (index === 0) await encoder.flush()
  }
  await encoder.flush()
  return frames
}
