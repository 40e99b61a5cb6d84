/*
 * Paints small animated scenes into a `Raster`, each frame computed from a single progress number
 * with no state kept between frames. `drawView` finds the scene through `viewOf`, paints it on a
 * new picture and pixelates it if asked; `drawSnapshot` takes the progress from the clock, adds
 * the time as text and returns a PNG. Scenes paint from back to front, so the order of their calls
 * decides what covers what. Their movements have to end where they began, or out of sight, so that
 * the film can repeat without a visible jump.
 */
import { Raster } from './raster'

/* Draws what the cameras see. All movement repeats every eight seconds. */

export const VIEW = { width: 640, height: 360 }
/**
 * `drawSnapshot` divides the clock by this, so it sets the speed of all movement in the snapshots.
 */
export const FILM_SECONDS = 8

const { sin, cos, abs, PI } = Math

/** `progress` is the part of `FILM_SECONDS` that has passed, from 0 to 1. */
type Scene = (picture: Raster, progress: number) => void

/**
 * Swings between `-size` and `size`. `times` must be a whole number, or the film jumps when it
 * starts again. With size 4, a quarter of the film gives 4, but with `times` 2 it is already back
 * at 0.
 */
const sway = (progress: number, size: number, times = 1) => sin(progress * times * 2 * PI) * size

/**
 * `x` and `y` are the foot of the trunk. `lean` shifts only the crown, in pixels, so the trunk
 * stands still in the wind.
 */
function tree(picture: Raster, x: number, y: number, size: number, lean: number) {
  picture.box(x - size * 0.08, y - size, size * 0.16, size, '#7a5a48', 4)
  // Offsets and radius as parts of `size`. For a tree of size 120 at y 292, the middle oval is
  // centred at 112 with a radius of 60.
  const crown = [
    [-0.38, -1.1, 0.42],
    [0.4, -1.15, 0.4],
    [0, -1.5, 0.5],
  ] as const
  for (const [dx, dy, radius] of crown) {
    picture.oval(x + dx * size + lean, y + dy * size, radius * size, radius * size, '#5f8f6b')
  }
  picture.oval(x + lean - size * 0.1, y - 1.6 * size, size * 0.3, size * 0.26, '#79a780')
}

function cat(picture: Raster, x: number, y: number, progress: number) {
  // Twelve strides per film. The outer legs take `step` and the inner ones its opposite, so they
  // cross as in walking.
  const step = sway(progress, 4, 12)
  for (const [leg, way] of [
    [-14, step],
    [-8, -step],
    [8, -step],
    [14, step],
  ] as const) {
    picture.box(x + leg + way, y - 10, 4, 12, '#c9803f', 2)
  }
  picture.oval(x, y - 14, 21, 9, '#d98f4a')
  picture.oval(x + 22, y - 24, 8, 7, '#d98f4a')
  // The ear has its tip at `x + 17`, where the function is smallest, and its sides fall 2.5 pixels
  // per pixel.
  picture.below((px) => y - 36 + abs(px - x - 17) * 2.5, '#d98f4a', x + 14, x + 20, y - 26)
  picture.below((px) => y - 36 + abs(px - x - 27) * 2.5, '#d98f4a', x + 24, x + 30, y - 26)
  // The swing grows with each part, from 0 at the body to 3.5 at the tip, so the tail stays
  // attached.
  for (let part = 0; part < 8; part++) {
    picture.oval(
      x - 20 - part * 2,
      y - 18 - part * 2.4 + sway(progress, part * 0.5, 6),
      3,
      3,
      '#c9803f',
    )
  }
}

function courier(picture: Raster, progress: number) {
  // Everything else in the figure is placed relative to this `x`, so body, face and parcel sway
  // together.
  const x = 330 + sway(progress, 4, 2)
  const skin = '#e3b08c'
  picture.box(x - 70, 222, 140, 170, '#3d7d8a', 42)
  picture.box(x - 15, 196, 30, 40, '#cf9a78', 12)
  picture.oval(x, 162, 38, 46, skin)
  picture.oval(x, 132, 40, 27, '#c9564a')
  picture.box(x - 44, 136, 88, 9, '#a84439', 4)
  for (const eye of [-14, 14]) picture.oval(x + eye, 162, 3.5, 4.5, '#33333d')
  // `abs` turns 20 swings into 40 openings, five per second in a film of eight seconds. The added
  // 2 keeps the mouth from vanishing.
  picture.oval(x, 187, 9, 2 + abs(sway(progress, 4, 20)), '#8f4a42')
  picture.box(x - 62, 276, 124, 100, '#c9a06a', 4)
  picture.box(x - 9, 276, 18, 100, '#e3c696', 0)
  for (const hand of [-62, 62]) picture.oval(x + hand, 318, 13, 16, skin)
}

/**
 * The keys are the names that `viewOf` looks for. A scene with a visitor must be named after its
 * camera with `-visited` added.
 */
const scenes: Record<string, Scene> = {
  'front-door-camera'(picture, progress) {
    picture.fade('#9fc3dc', '#f6e3cc', 0, 170)
    picture.below((x) => 130 + sin(x / 90) * 12, '#a9bfae')
    picture.box(60, 84, 150, 90, '#e8d3bb')
    picture.below((x) => 40 + abs(x - 135) * 0.55, '#b56a54', 46, 224, 92)
    for (const x of [84, 158]) picture.box(x, 112, 28, 34, '#6c8796')
    picture.box(0, 166, 640, 40, '#8b8f99', 0)
    // Runs from -300 to 1100, so the car is outside the 640 pixels at both ends and its jump back
    // is not seen.
    const car = progress * 1400 - 300
    picture.box(car, 158, 92, 26, '#c9564a', 8)
    picture.box(car + 18, 142, 54, 24, '#c9564a', 9)
    picture.box(car + 26, 147, 18, 13, '#dbe8ee')
    picture.box(car + 48, 147, 16, 13, '#dbe8ee')
    for (const wheel of [20, 72]) picture.oval(car + wheel, 184, 9, 9, '#33333d')
    picture.box(0, 196, 640, 170, '#8db37c', 0)
    // The path is narrow at the far end and widens towards the viewer: about 35 pixels to each
    // side of the middle at y 196, and 121 at the lower edge. `Math.max` stops it at the top of
    // the lawn.
    picture.below((x) => Math.max(196, 130 + abs(x - 320) * 1.9), '#d9cbb7')
    for (const x of [0, 400]) {
      picture.box(x, 184, 240, 44, '#5c8a63', 12)
      for (let leaf = 0; leaf < 9; leaf++) {
        // Each leaf is a ninth of the film ahead of the one before, which gives a wave along the
        // hedge. Progress above 1 does no harm, as the sine repeats.
        picture.oval(x + 14 + leaf * 26, 186 + sway(progress + leaf / 9, 1.5), 17, 12, '#6b9b70')
      }
    }
    tree(picture, 560, 262, 92, sway(progress, 3))
    picture.box(96, 236, 7, 96, '#4a4652')
    picture.glow(99, 228, 60, '#ffe3a0')
    picture.oval(99, 228, 11, 13, '#fff1cf')
  },

  'garden-camera'(picture, progress) {
    picture.fade('#8fbbdd', '#fbe8d0', 0, 200)
    picture.oval(500, 76, 30, 30, '#fff3d2')
    for (const [x, y, size] of [
      [120, 62, 1],
      [350, 40, 0.7],
    ] as const) {
      const drift = x + sway(progress, 14)
      picture.oval(drift, y, 46 * size, 15 * size, '#ffffff', 0.85)
      picture.oval(drift + 26 * size, y - 10 * size, 28 * size, 16 * size, '#ffffff', 0.85)
    }
    picture.below((x) => 168 + sin(x / 130 + 1) * 26, '#8fb0a0')
    picture.below((x) => 196 + sin(x / 170) * 14, '#7ba381')
    picture.below((x) => 222 + sin(x / 240 + 2) * 8, '#8fbd78')
    for (let post = 0; post < 17; post++) picture.box(post * 40 + 4, 196, 9, 44, '#f4ead9')
    picture.box(0, 206, 640, 6, '#f4ead9', 0)
    tree(picture, 150, 292, 120, sway(progress, 4))
    // The fruit sways by the same 4 pixels as the crown of the tree above and so stays in place on
    // it.
    for (const [x, y] of [
      [112, 168],
      [160, 140],
      [196, 172],
    ] as const) {
      picture.oval(x + sway(progress, 4), y, 6, 6, '#d2553f')
    }
    for (let flower = 0; flower < 14; flower++) {
      const [x, y] = [400 + flower * 17, 318 + (flower % 3) * 9]
      picture.box(x + 3, y, 2, 22, '#5c8a63', 0)
      const color = ['#e7a0b4', '#f3cf6b', '#ffffff'][flower % 3]!
      picture.oval(x + 4 + sway(progress + flower / 14, 2), y, 6, 6, color)
    }
    // Walks from -60 to 700, which takes the whole cat, tail included, out of view before the film
    // repeats.
    cat(picture, progress * 760 - 60, 286, progress)
  },

  'garage-camera'(picture, progress) {
    picture.fade('#cfd2cf', '#b9bcb8')
    picture.below((x) => 250 + abs(x - 320) * 0.06, '#8e8d89')
    picture.box(34, 60, 170, 8, '#a5785c')
    picture.box(34, 116, 170, 8, '#a5785c')
    const tins = ['#c9694f', '#6d8f86', '#e0b35f', '#7a86a8', '#e8d3bb']
    // Whatever is added to the top of a tin is taken off its height, so all tins stand on their
    // boards, at 60 and 116.
    tins.forEach((color, tin) => {
      picture.box(44 + tin * 31, 30 + (tin % 2) * 8, 24, 30 - (tin % 2) * 8, color)
      picture.box(48 + tin * 30, 88 + (tin % 3) * 5, 22, 28 - (tin % 3) * 5, color)
    })
    // The shade and its light share this position, while the cord stays fixed at the top.
    const lamp = 320 + sway(progress, 12)
    picture.box(318, 0, 4, 30, '#4a4652', 0)
    picture.glow(lamp, 44, 240, '#fff0c4', 0.7)
    picture.box(lamp - 26, 30, 52, 12, '#4a4652', 5)
    picture.box(230, 190, 330, 84, '#5f7f9c', 26)
    picture.box(290, 132, 200, 84, '#5f7f9c', 34)
    picture.box(306, 146, 78, 46, '#d7e6ec', 14)
    picture.box(396, 146, 78, 46, '#d7e6ec', 14)
    for (const x of [294, 494]) {
      picture.oval(x, 272, 34, 34, '#33333d')
      picture.oval(x, 272, 16, 16, '#c3c7cc')
    }
    picture.oval(548, 220, 9, 12, '#fff1cf')
    for (const x of [80, 160]) {
      picture.oval(x, 270, 32, 32, '#4a4652')
      picture.oval(x, 270, 27, 27, '#9b9a96')
    }
    picture.below((x) => 222 + abs(x - 120) * 0.9, '#c9694f', 92, 148, 262)
    picture.below((x) => 231 + abs(x - 120) * 0.9, '#c3c5c2', 101, 139, 256)
    picture.box(98, 208, 26, 7, '#33333d')
  },

  'front-door-camera-visited'(picture, progress) {
    // Paints the ordinary view first, so changes to it also show here, with the visitor in front.
    // `drawView` reaches this scene when it is given the full name.
    scenes['front-door-camera']!(picture, progress)
    courier(picture, progress)
  },

  'nursery-camera'(picture, progress) {
    picture.fade('#52597e', '#6b6f95')
    picture.below(() => 282, '#7e6f7c')
    picture.box(60, 50, 130, 120, '#e9dccb', 10)
    picture.box(68, 58, 114, 104, '#2c3358', 6)
    picture.oval(140, 92, 18, 18, '#f7e8bd')
    // Covers part of the moon to leave a crescent, and must have the colour of the window pane for
    // that.
    picture.oval(148, 87, 16, 16, '#2c3358')
    for (const [star, [x, y]] of [
      [88, 80],
      [104, 128],
      [164, 138],
      [96, 106],
    ].entries()) {
      // The opacity stays between 0.2 and 1. Each star is a quarter of the film apart from the
      // next, so they do not twinkle together.
      picture.oval(x!, y!, 2, 2, '#ffffff', 0.6 + sway(progress + star / 4, 0.4))
    }
    picture.glow(530, 190, 170 + sway(progress, 6), '#ffcf8a', 0.75)
    picture.box(496, 232, 70, 60, '#a5785c', 6)
    picture.oval(530, 206, 22, 26, '#ffe6b5')
    picture.box(331, 0, 3, 66, '#e9dccb', 0)
    const toys = ['#e7a0b4', '#f3cf6b', '#8fc1b5', '#a9b6e8']
    toys.forEach((color, toy) => {
      // Spreads the toys evenly around a circle that turns once per film. As it is 62 wide but
      // only 8 high, it looks as if seen from the side.
      const angle = (progress + toy / toys.length) * 2 * PI
      const [x, y] = [332 + cos(angle) * 62, 112 + sin(angle) * 8]
      // The thread ends at the centre of its toy, which is painted over it next.
      picture.box(x - 1, 66, 2, y - 66, '#e9dccb', 0)
      picture.oval(x, y, 13, 13, color)
    })
    picture.box(268, 63, 130, 5, '#e9dccb')
    picture.box(220, 240, 226, 50, '#f3e7d8', 10)
    const breath = sway(progress, 2, 2)
    // The centre rises as the blanket swells, so the top moves by 3 pixels and the lower edge by
    // only 1.
    picture.oval(340, 240 - breath / 2, 84, 20 + breath, '#9fb4d8')
    picture.oval(252, 232, 17, 15, '#f0c9a8')
    // Painted after the child and the bedding, so that the bars stand in front of them.
    for (let bar = 0; bar < 13; bar++) picture.box(214 + bar * 19, 200, 6, 110, '#f6eadb')
    picture.box(208, 194, 246, 10, '#f6eadb')
    picture.box(208, 300, 246, 12, '#f6eadb')
  },
}

/**
 * Returns the name of the scene that a camera shows. Cameras that users have added show the garden.
 */
export const viewOf = (cameraId: string, isVisited = false) =>
  [isVisited ? `${cameraId}-visited` : '', cameraId].find((name) => Object.hasOwn(scenes, name)) ??
  'garden-camera'

/**
 * Draws what a camera sees at a moment. With `isPrivate`, the picture is pixelated beyond
 * recognition.
 */
export function drawView(cameraId: string, progress: number, isPrivate = false): Raster {
  const picture = new Raster(VIEW.width, VIEW.height)
  // `viewOf` falls back to the garden, so a scene is found for any id.
  scenes[viewOf(cameraId)]?.(picture, progress)
  if (isPrivate) picture.pixelate(40)
  return picture
}

/** Returns the present picture of a camera as PNG, with the date and time written on it. */
export function drawSnapshot(cameraId: string, isPrivate: boolean): Buffer {
  const now = new Date()
  // The position in the film follows from the clock alone: 20 seconds after a full cycle gives 2.5
  // films, so 0.5. Cameras asked at the same moment are at the same point.
  const picture = drawView(cameraId, (now.getTime() / 1000 / FILM_SECONDS) % 1, isPrivate)
  // `toISOString` writes UTC, so the time is shifted first to make the text show local time. Two
  // hours ahead of UTC, the offset is -120 minutes, and 10:00 UTC becomes 12:00.
  const local = new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString()
  // Written after the pixelation in `drawView`, so the time stays readable on a private picture.
  picture.text(local.slice(0, 19).replace('T', ' '), 14, 336, 3)
  return picture.toPng()
}

/**
 * Also contains the view with a visitor, so these are names of scenes and not only camera ids.
 */
export const viewNames = Object.keys(scenes)
