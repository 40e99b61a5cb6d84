import { readRecording } from '../assets/ivf'

/*
 * Converts the cameras' films to WebM files, which browsers can play. The frames stay the same,
 * only the container format changes.
 */

/** Returns a film as WebM, repeated `rounds` times. */
export function toWebm(name: string, rounds: number): Buffer {
  const { width = 0, height = 0, frameMs, frames } = readRecording(name)
  const roundMs = Math.round(frames.length * frameMs)

  const info = element('1549a966', [
    element('2ad7b1', number(1_000_000)),
    element('4489', float(roundMs * rounds)),
    element('4d80', Buffer.from('home')),
    element('5741', Buffer.from('home')),
  ])
  const track = element('ae', [
    element('d7', number(1)),
    element('73c5', number(1)),
    element('83', number(1)),
    element('86', Buffer.from('V_VP8')),
    element('e0', [element('b0', number(width)), element('ba', number(height))]),
  ])
  const tracks = element('1654ae6b', track)
  const clusters = Array.from({ length: rounds }, (_, round) =>
    element('1f43b675', [
      element('e7', number(round * roundMs)),
      ...frames.map((frame, index) => {
        const head = Buffer.from([0x81, 0, 0, index === 0 ? 0x80 : 0])
        head.writeInt16BE(Math.round(index * frameMs), 1)
        return element('a3', [head, frame])
      }),
    ]),
  )

  // The index of the file, which contains the position of each round. Players need it to jump
  // within the film.
  const cuesOf = (start: number) => {
    let at = start
    return element(
      '1c53bb6b',
      clusters.map((cluster, round) => {
        const cuePosition = [element('f7', number(1)), element('f1', number(at))]
        at += cluster.length
        return element('bb', [element('b3', number(round * roundMs)), element('b7', cuePosition)])
      }),
    )
  }
  const start = info.length + tracks.length
  const cues = cuesOf(start + cuesOf(start).length)
  const head = element('1a45dfa3', [
    element('4282', Buffer.from('webm')),
    element('4287', number(2)),
    element('4285', number(2)),
  ])
  return Buffer.concat([head, element('18538067', [info, tracks, cues, ...clusters])])
}

function element(id: string, content: Buffer | Buffer[]): Buffer {
  const body = Array.isArray(content) ? Buffer.concat(content) : content
  const size = Buffer.alloc(8)
  size.writeBigUInt64BE(BigInt(body.length) | (1n << 56n))
  return Buffer.concat([Buffer.from(id, 'hex'), size, body])
}

/**
 * Always returns four bytes, so that the length of the index doesn't depend on the positions that
 * it contains.
 */
function number(value: number): Buffer {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32BE(value)
  return bytes
}

function float(value: number): Buffer {
  const bytes = Buffer.alloc(8)
  bytes.writeDoubleBE(value)
  return bytes
}
