/*
 * Holds the sample notes as finished HTML and draws their cover pictures as SVG. A note stores
 * only the names of its covers, and `drawNoteCover` turns such a name into a picture when it is
 * called. The names are typed as the keys of `drawings`, so a cover that has no drawing does not
 * compile.
 */
import type { NoteForm } from '@/organiser/notes/types'
import { box, CREAM, DARK, dot, fade, hills, LEAF, line, plant, shape, svg } from './drawings/brush'

interface SampleNote extends NoteForm {
  id: string
  by: string
  /**
   * An age and not a date, so the samples are tied to no fixed day. `5 * 24` stands for five days.
   */
  hoursAgo: number
  covers?: (keyof typeof drawings)[]
}

/** The household's notes. */
export const notesOfHome: SampleNote[] = [
  {
    id: 'apple-cake',
    by: 'milena',
    title: 'Grandmother’s apple cake',
    shared: true,
    hoursAgo: 3,
    covers: ['cake', 'orchard'],
    content:
      '<h2>For the dough</h2><ul><li><p>300 g flour</p></li><li><p>200 g butter, <strong>cold</strong></p></li><li><p>100 g sugar, 1 egg</p></li></ul><h2>For the filling</h2><p>Six sour apples, cinnamon, a handful of raisins. <em>No sugar!</em></p><blockquote><p>175 °C, 50 minutes. It is done when the neighbours ring the bell.</p></blockquote>',
  },
  {
    id: 'summer-house',
    by: 'anna',
    title: 'Closing the summer house',
    shared: true,
    hoursAgo: 26,
    covers: ['lake'],
    content:
      '<ol><li><p>Turn the water off &amp; drain the pipes</p></li><li><p>Fridge empty, door open</p></li><li><p>Key to <a target="_blank" rel="noopener noreferrer" href="tel:+38640555017">Mr. Kos</a></p></li></ol><p>The ferry times are at <a target="_blank" rel="noopener noreferrer" href="https://ferry.example/timetable">ferry.example</a>.</p>',
  },
  {
    id: 'birthday-ideas',
    by: 'anna',
    title: 'Birthday ideas for Jonas',
    shared: false,
    hoursAgo: 5 * 24,
    content:
      '<p>A head torch</p><p>Concert tickets for <u>two</u></p><p><s>Another mug</s></p><p>The book about bridges</p>',
  },
  {
    id: 'heating',
    by: 'jonas',
    title: 'How to bleed the radiators',
    shared: true,
    hoursAgo: 12 * 24,
    covers: ['balcony'],
    content:
      '<p>Start <strong>downstairs</strong>. The key hangs in the utility room, behind the door.</p><ol><li><p>Pump off</p></li><li><p>Open the valve a quarter turn until water comes</p></li><li><p>Check the pressure: 1.5 bar</p></li></ol>',
  },
]

/**
 * Fills the whole 800 by 500 canvas with a gradient. It has to come first in each drawing, because
 * SVG paints later elements over earlier ones.
 */
const sky = (top: string, bottom: string) =>
  `<defs>${fade('sky', top, bottom)}</defs>${box(0, 0, 800, 500, 'url(#sky)', 0)}`

const drawings = {
  // The lower box is painted first, and the shorter one then covers its top edge. `join('')` is
  // needed before the pieces are added, since an array added to a string would put commas into the
  // markup.
  cake: () =>
    sky('#f4d9c0', '#e2b594') +
    shape('M120 400q280 70 560 0l-40 40H160Z', CREAM) +
    box(190, 250, 420, 150, '#c98a4e', 30) +
    box(190, 236, 420, 60, '#e9b872', 30) +
    [250, 330, 410, 490, 550]
      .map((x) => shape(`M${x} 262q-30 -40 10 -46q40 10 10 46Z`, '#fbe3a6'))
      .join(''),
  // Each `x` gives one tree: for 180, the trunk stands at 180 and the red dots lie at 150 and 206.
  // The crown follows the trunk so that it hides the trunk's upper end.
  orchard: () =>
    sky('#cfe3ea', '#f7ead8') +
    hills(300) +
    [180, 420, 650]
      .map(
        (x) =>
          line(`M${x} 420V300`, DARK, 14) +
          dot(x, 260, 80, LEAF) +
          dot(x - 30, 250, 12, '#c9513c') +
          dot(x + 26, 280, 12, '#c9513c'),
      )
      .join(''),
  // The water starts at y 350, where the house and its door (280 + 70) also end. It is painted
  // after the hills and so covers whatever of them reaches below that edge.
  lake: () =>
    sky('#8fb6cc', '#f6d3ae') +
    hills(230) +
    box(0, 350, 800, 150, '#4f8196', 0) +
    shape('M520 350V250L600 190L680 250V350Z', '#a5563f') +
    box(570, 280, 40, 70, CREAM, 4) +
    line('M60 400h180 M300 440h220', '#8fb9c6', 5),
  balcony: () =>
    sky('#f7c59f', '#c9d9e4') + hills(300) + plant(200, 460, 1.6) + plant(560, 460, 1.9),
}

export const drawNoteCover = (name: keyof typeof drawings) => svg(800, 500, [drawings[name]()])
