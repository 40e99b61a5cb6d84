import { readFileSync } from 'node:fs'

/*
 * The recordings in this folder are IVF files: a header, then the frames, each with its length
 * before it.
 */

const HEADER_BYTES = 32
const FRAME_HEADER_BYTES = 12

export interface Recording {
  /** Size of the picture in pixels. Sound recordings have none. */
  width?: number
  height?: number
  frameMs: number
  /** The first frame of a film is a key frame: it can be decoded without any other. */
  frames: Buffer[]
}

const recordingCache = new Map<string, Recording>()

export function readRecording(name: string): Recording {
  const recording =
    recordingCache.get(name) ?? fromIvf(readFileSync(new URL(`${name}.ivf`, import.meta.url)))
  recordingCache.set(name, recording)
  return recording
}

function fromIvf(file: Buffer): Recording {
  const frames: Buffer[] = []
  for (let at = HEADER_BYTES; at < file.length;) {
    const end = at + FRAME_HEADER_BYTES + file.readUInt32LE(at)
    frames.push(file.subarray(at + FRAME_HEADER_BYTES, end))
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
  const header = Buffer.alloc(HEADER_BYTES)
  header.write(`DKIF\0\0\x20\0${codec}`, 'latin1')
  header.writeUInt16LE(width, 12)
  header.writeUInt16LE(height, 14)
  header.writeUInt32LE(60_000, 16)
  header.writeUInt32LE(Math.round(60 * frameMs), 20)
  header.writeUInt32LE(frames.length, 24)
  const parts = frames.map((frame, index) => {
    const frameHeader = Buffer.alloc(FRAME_HEADER_BYTES)
    frameHeader.writeUInt32LE(frame.length, 0)
    frameHeader.writeUInt32LE(index, 4)
    return Buffer.concat([frameHeader, frame])
  })
  return Buffer.concat([header, ...parts])
}
