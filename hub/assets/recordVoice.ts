import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { toIvf } from './ivf'

/*
 * Lets somebody speak at the front door, for the talks through its doorphone:
 *   npx tsx hub/assets/recordVoice.ts
 * Needed again only when he is to say something else. It takes an `ffmpeg` that can speak, as
 * Debian's can. The file holds plain Opus, 60 ms a frame.
 */

const WORDS = 'Hello? I have a parcel for you. Could you open the gate, please?'
const SECONDS = 8
const FRAME_MS = 60

const speech = ['-f', 'lavfi', '-i', `flite=voice=rms:text='${WORDS}'`]
const pause = ['-af', `adelay=400,apad=whole_dur=${SECONDS}`]
const opus = [
  '-c:a',
  'libopus',
  '-b:a',
  '16k',
  '-application',
  'voip',
  '-frame_duration',
  `${FRAME_MS}`,
]
const ogg = execFileSync('ffmpeg', [...speech, ...pause, ...opus, '-f', 'ogg', 'pipe:1'])

// The first two packets tell about the file.
const file = new URL('front-door-voice.ivf', import.meta.url)
const voice = toIvf('OPUS', { frameMs: FRAME_MS, frames: packetsOf(ogg).slice(2) })
writeFileSync(file, voice)
console.log(file.pathname, voice.length)

function packetsOf(ogg: Buffer): Buffer[] {
  const packets: Buffer[] = []
  let packet: Buffer[] = []
  for (let page = 0; page < ogg.length;) {
    const lengths = ogg.subarray(page + 27, page + 27 + ogg[page + 26]!)
    let at = page + 27 + lengths.length
    for (const length of lengths) {
      packet.push(ogg.subarray(at, at + length))
      at += length
      // A full part is followed by another one of the same packet.
      if (length === 255) continue
      packets.push(Buffer.concat(packet))
      packet = []
    }
    page = at
  }
  return packets
}
