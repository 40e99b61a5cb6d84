/*
 * Answers a typed request by trying a list of word patterns in order and letting the first rule
 * that produces a sentence win. `replyTo` lower-cases the text once, and the handlers search that
 * copy for the names of scenes, devices and rooms. A handler returns null when it finds nothing to
 * act on, and the search then goes on with the next rule. The handlers that send commands do so
 * only when they will also return a sentence, so a request passed on has changed nothing.
 */
import type { Home, SentDevice } from './home'

/* The requests that the assistant understands. It only looks for certain words. */

export interface AssistantReply {
  content: string
  intent?: string
  confidence?: number
}

type AssistantRule = [
  words: RegExp,
  intent: string,
  answer: (home: Home, requestText: string, match: RegExpExecArray) => string | null,
]

/**
 * The order decides when several patterns match. The patterns are in lower case to suit the
 * lower-cased text. They have no `g` flag, because `exec` would then remember its position between
 * requests.
 */
const assistantRules: AssistantRule[] = [
  [
    /\b(good night|good morning|movie night|leaving|coming home|\w+ scene)\b/,
    'scene.run',
    runScene,
  ],
  [/\b(?:turn|switch) (on|off)\b|\blights? (on|off)\b/, 'device.switch', switchDevices],
  [/\b(open|close|lower|raise)\b/, 'cover.move', moveCovers],
  [/temperature|how (?:warm|cold)/, 'climate.read', describeTemperature],
  [/cameras?/, 'camera.show', describeCameras],
  [/\b(hello|hi|hey)\b/, 'greeting', () => 'Hello! What can I do for you?'],
  [/thank/, 'thanks', () => 'With pleasure.'],
]

const HELP =
  'I didn’t understand that. Try “Turn on the kitchen lights” or “What’s the temperature in the bedroom?”'

export function replyTo(home: Home, text: string): AssistantReply {
  const requestText = text.toLowerCase()
  for (const [words, intent, answer] of assistantRules) {
    const match = words.exec(requestText)
    const content = match && answer(home, requestText, match)
    // The confidence depends only on the length of the text and lies between 0.82 and 0.98: 20
    // characters give 0.82 + 3 / 100 = 0.85.
    if (content) return { content, intent, confidence: 0.82 + (text.length % 17) / 100 }
  }
  return { content: HELP }
}

function runScene(home: Home, requestText: string): string | null {
  // The words that matched don't choose the scene; its full name has to occur in the request.
  const scene = home.scenes.find(({ sceneName }) => requestText.includes(sceneName.toLowerCase()))
  if (!scene) return null
  const isSuccessful = home.runScene(scene, 'assistant')
  return isSuccessful
    ? `${scene.sceneName} is set.`
    : `${scene.sceneName} could not be set completely.`
}

function switchDevices(home: Home, requestText: string, match: RegExpExecArray): string | null {
  // “turn on” fills the first group, “lights on” the second; the other one is undefined.
  const isOn = (match[1] ?? match[2]) === 'on'
  const namedDevice = home.devices.find(
    ({ deviceName, values }) =>
      requestText.includes(deviceName.toLowerCase()) &&
      values.some(({ valueKey }) => valueKey === 'on_off'),
  )
  const room = roomNamedIn(home, requestText)
  // A device named in the request takes precedence over a room. With neither, all lights of the
  // home are switched.
  const devices = namedDevice ? [namedDevice] : devicesOfType(home, 'light', room?.id ?? null)
  for (const { id } of devices) home.command(id, 'on_off', isOn)
  const description = namedDevice
    ? `the ${namedDevice.deviceName}`
    : `the lights${room ? ` in the ${room.roomName}` : ''}`
  return devices.length > 0 ? `I’ve turned ${isOn ? 'on' : 'off'} ${description}.` : null
}

function moveCovers(home: Home, requestText: string, match: RegExpExecArray): string | null {
  const close = ['close', 'lower'].includes(match[1]!)
  const room = roomNamedIn(home, requestText)
  const covers = devicesOfType(home, 'cover', room?.id ?? null)
  // Unlike lights, covers move only if a room is named.
  if (!room || covers.length === 0) return null
  for (const { id } of covers) home.command(id, close ? 'move_down' : 'move_up', true)
  return `The blinds in the ${room.roomName} are ${close ? 'closing' : 'opening'}.`
}

function describeTemperature(home: Home, requestText: string): string | null {
  const outside = /outside|outdoors/.test(requestText)
  const room = roomNamedIn(home, requestText) ?? home.rooms[0]!
  // The pattern is anchored, so `target_temperature` is not taken for a reading. Without a room in
  // the request, the first room of the home is used.
  const reading = home.devices
    .filter(({ id, roomId }) => (outside ? id === 'weather-station' : roomId === room.id))
    .flatMap(({ values }) => values)
    .find(({ valueKey }) => /^(current_)?temperature$/.test(valueKey))
  if (typeof reading?.currentValue !== 'number') return null
  const placeText = outside ? 'outside' : `in the ${room.roomName}`
  return `It’s ${reading.currentValue.toFixed(1)} °C ${placeText}.`
}

function describeCameras(home: Home): string {
  const names = home.cameras.filter(({ hidden }) => !hidden).map(({ cameraName }) => cameraName)
  return `You’ll find them on the Cameras page: ${names.join(', ')}.`
}

/**
 * Looks for the name anywhere in the text, so if one room's name contains another's, the earlier
 * room in the list wins.
 */
const roomNamedIn = (home: Home, requestText: string) =>
  home.rooms.find(({ roomName }) => requestText.includes(roomName.toLowerCase()))

const devicesOfType = (
  home: Home,
  control: string,
  roomId: string | null | undefined,
): SentDevice[] =>
  home.devices.filter(
    (device) => device.deviceControl === control && (!roomId || device.roomId === roomId),
  )
