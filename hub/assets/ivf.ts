import { readFileSync } from 'node:fs'

/*
 * The recordings in this folder are IVF files: a header, then the frames, each with its length
 * before it.
 */

const HEAD = 32
const FRAME_HEAD = 12

export interface Recording {
  /** Only films have a width and a height. */
  width?: number
  height?: number
  frameMs: number
  /** The first frame of a film is a key frame: it can be decoded without any other. */
  frames: Buffer[]
}

const known = new Map<string, Recording>()

export function readRecording(name: string): Recording {
  const read = known.get(name) ?? fromIvf(readFileSync(new URL(`${name}.ivf`, import.meta.url)))
  known.set(name, read)
  return read
}

function fromIvf(file: Buffer): Recording {
  const frames: Buffer[] = []
  for (let at = HEAD; at < file.length;) {
    const end = at + FRAME_HEAD + file.readUInt32LE(at)
    frames.push(file.subarray(at + FRAME_HEAD, end))
    at = end
  }
  return {
    width: file.readUInt16LE(12),
    height: file.readUInt16LE(14),
    frameMs: (1000 * file.readUInt32LE(20)) / file.readUInt32LE(16),
    frames,
  }
}

export function toIvf(codec: string, { width = 0, height = 0, frameMs, frames }: Recording) {
  const head = Buffer.alloc(HEAD)
  head.write(`DKIF\0\0\x20\0${codec}`, 'latin1')
  head.writeUInt16LE(width, 12)
  head.writeUInt16LE(height, 14)
  head.writeUInt32LE(60_000, 16)
  head.writeUInt32LE(Math.round(60 * frameMs), 20)
  head.writeUInt32LE(frames.length, 24)
  const parts = frames.map((frame, index) => {
    const frameHead = Buffer.alloc(FRAME_HEAD)
    frameHead.writeUInt32LE(frame.length, 0)
    frameHead.writeUInt32LE(index, 4)
    return Buffer.concat([frameHead, frame])
  })
  return Buffer.concat([head, ...parts])
}
