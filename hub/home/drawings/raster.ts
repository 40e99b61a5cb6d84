import { deflateSync } from 'node:zlib'

/* Draws pictures pixel by pixel, for the snapshots and films of the cameras, which can't be SVG. */

type Color = string

/** Returns how much of a pixel a shape covers, from 0 to 1. */
type Cover = (x: number, y: number) => number

const clamp = (value: number) => Math.max(0, Math.min(1, value))
const channels = (color: Color) =>
  [1, 3, 5].map((at) => parseInt(color.slice(at, at + 2), 16)) as [number, number, number]

/**
 * A tiny font, three dots wide. Each character has five rows, and the bits of each digit are the
 * dots of a row.
 */
const digits: Record<string, string> = {
  0: '75557',
  1: '26227',
  2: '71747',
  3: '71717',
  4: '55711',
  5: '74717',
  6: '74757',
  7: '71122',
  8: '75757',
  9: '75717',
  '-': '00700',
  ':': '02020',
}

export class Raster {
  readonly pixels: Uint8ClampedArray

  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    this.pixels = new Uint8ClampedArray(width * height * 3)
  }

  paint(color: Color, cover: Cover, [left, top, right, bottom] = [0, 0, Infinity, Infinity]) {
    const [red, green, blue] = channels(color)
    const { pixels, width, height } = this
    for (let y = Math.max(0, Math.floor(top!)); y < Math.min(height, bottom!); y++) {
      for (let x = Math.max(0, Math.floor(left!)); x < Math.min(width, right!); x++) {
        const share = cover(x + 0.5, y + 0.5)
        if (share <= 0) continue
        const at = (y * width + x) * 3
        pixels[at]! += (red - pixels[at]!) * share
        pixels[at + 1]! += (green - pixels[at + 1]!) * share
        pixels[at + 2]! += (blue - pixels[at + 2]!) * share
      }
    }
  }

  /** Fills the picture with a gradient from `from` at the top to `to` at the bottom. */
  fade(from: Color, to: Color, top = 0, bottom = this.height) {
    this.paint(from, () => 1, [0, top, Infinity, bottom])
    this.paint(to, (_, y) => (y - top) / (bottom - top), [0, top, Infinity, bottom])
  }

  box(x: number, y: number, width: number, height: number, color: Color, round = 3, alpha = 1) {
    const [midX, midY] = [x + width / 2, y + height / 2]
    const cover: Cover = (px, py) => {
      const [dx, dy] = [
        Math.abs(px - midX) - width / 2 + round,
        Math.abs(py - midY) - height / 2 + round,
      ]
      const outside = Math.hypot(Math.max(dx, 0), Math.max(dy, 0)) + Math.min(Math.max(dx, dy), 0)
      return alpha * clamp(round - outside + 0.5)
    }
    this.paint(color, cover, [x - 1, y - 1, x + width + 1, y + height + 1])
  }

  oval(x: number, y: number, radiusX: number, radiusY: number, color: Color, alpha = 1) {
    const edge = Math.min(radiusX, radiusY)
    const cover: Cover = (px, py) =>
      alpha * clamp((1 - Math.hypot((px - x) / radiusX, (py - y) / radiusY)) * edge + 0.5)
    this.paint(color, cover, [x - radiusX - 1, y - radiusY - 1, x + radiusX + 1, y + radiusY + 1])
  }

  glow(x: number, y: number, radius: number, color: Color, alpha = 0.6) {
    const cover: Cover = (px, py) => alpha * clamp(1 - Math.hypot(px - x, py - y) / radius) ** 2
    this.paint(color, cover, [x - radius, y - radius, x + radius, y + radius])
  }

  /** Fills the area below a line, for hills, roofs and lawns. */
  below(
    line: (x: number) => number,
    color: Color,
    left = 0,
    right = this.width,
    bottom = this.height,
  ) {
    this.paint(color, (x, y) => clamp(y - line(x) + 0.5), [left, 0, right, bottom])
  }

  text(text: string, x: number, y: number, size: number) {
    for (const [place, character] of [...text].entries()) {
      for (const [row, dots] of [...(digits[character] ?? '')].entries()) {
        for (const column of [0, 1, 2]) {
          if (!(Number(dots) & (4 >> column))) continue
          this.box(x + (place * 4 + column) * size, y + row * size, size, size, '#ffffff', 0)
        }
      }
    }
  }

  /** Pixelates the picture, so that nothing in it can be recognised. */
  pixelate(block: number) {
    const { pixels, width, height } = this
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        const middle = (at: number) => at - (at % block) + block / 2
        const from = (Math.min(height - 1, middle(y)) * width + Math.min(width - 1, middle(x))) * 3
        pixels.copyWithin((y * width + x) * 3, from, from + 3)
      }
    }
  }

  toPng(): Buffer {
    const { width, height } = this
    const rows = Buffer.alloc(height * (width * 3 + 1))
    for (let y = 0; y < height; y++) {
      // In a PNG, each row begins with a byte that names its filter. This byte stays 0, which means
      // no filter.
      rows.set(this.pixels.subarray(y * width * 3, (y + 1) * width * 3), y * (width * 3 + 1) + 1)
    }
    const head = Buffer.alloc(13)
    head.writeUInt32BE(width, 0)
    head.writeUInt32BE(height, 4)
    head.set([8, 2], 8)
    return Buffer.concat([
      Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
      pngChunk('IHDR', head),
      pngChunk('IDAT', deflateSync(rows, { level: 3 })),
      pngChunk('IEND', Buffer.alloc(0)),
    ])
  }
}

function pngChunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type), data])
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(data.length)
  check.writeUInt32BE(crc32(body))
  return Buffer.concat([length, body, check])
}

function crc32(data: Buffer): number {
  let sum = ~0
  for (const byte of data) {
    sum ^= byte
    for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0)
  }
  return ~sum >>> 0
}
