import { box, line, svg } from './brush'

const WALL = '#4a4652'

/** The ground floor from above, as its architect drew it. */
export const drawPlan = () =>
  svg(800, 500, [
    box(0, 0, 800, 500, '#f7f2ea', 0),
    box(60, 50, 330, 250, '#e9d5c4', 0),
    box(390, 50, 350, 160, '#dfe5d8', 0),
    box(390, 210, 350, 90, '#ecd9c0', 0),
    box(60, 300, 200, 150, '#d7e3ea', 0),
    box(260, 300, 200, 150, '#e3d6e0', 0),
    box(460, 300, 280, 150, '#cfd3d8', 0),
    line('M60 50H740V450H60ZM390 50V130M390 180V300M60 300H150M200 300H320M380 300H740', WALL, 10),
    line('M390 210H470M530 210H740M260 300V350M260 400V450M460 300V450', WALL, 10),
    line('M110 50H250M480 50H640M740 330V420M60 120V220', '#9cc7e0', 6),
    box(100, 210, 170, 60, '#5f7f8c', 16),
    box(420, 66, 290, 36, '#6d8f86', 4),
    box(500, 232, 130, 46, '#a5785c', 8),
    box(490, 340, 180, 76, '#c95f4c', 20),
  ])
