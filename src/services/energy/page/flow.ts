/*
 * Turns the hub's power values into what the power flow drawing needs: nodes with a position,
 * label and power, and lines between them. Both start from the same defaults and positions, so the
 * ends of a line match its nodes. The sign of a value decides the direction of a line and the
 * label of its node, while the shown power has no sign for the grid and the battery.
 */
import { powerText } from '../amounts'
import type { PowerFlow } from '../types'

/* The geometry of the live power flow: the positions of its nodes, and the lines between them. */

export const SIZE = { width: 340, height: 284, radius: 46 }

type NodeKey = 'solar' | 'grid' | 'home' | 'battery'
type Watts = Pick<PowerFlow, 'solarPowerW' | 'gridPowerW' | 'batteryPowerW' | 'homePowerW'>

interface Position {
  x: number
  y: number
}

/**
 * With a radius of 46 around these points, the nodes reach from 4 to 336 across and from 4 to 280
 * down, which fits into `SIZE`. Change them together.
 */
const nodePositions: Record<NodeKey, Position> = {
  solar: { x: 50, y: 50 },
  grid: { x: 290, y: 50 },
  home: { x: 170, y: 108 },
  battery: { x: 170, y: 234 },
}

export interface FlowNode extends Position {
  key: NodeKey
  icon: string
  tone: string
  label: string
  power: string
}

export interface Flow {
  key: string
  from: Position
  to: Position
  tone: string
  power: string
}

/**
 * Missing values count as 0, so before any data has arrived all nodes are drawn, but no lines.
 */
const wattsOf = (flow: Partial<Watts> | null) => ({
  solar: flow?.solarPowerW ?? 0,
  grid: flow?.gridPowerW ?? 0,
  battery: flow?.batteryPowerW ?? 0,
  home: flow?.homePowerW ?? 0,
})

export function nodesOf(flow: Partial<Watts> | null): FlowNode[] {
  const { solar, grid, battery, home } = wattsOf(flow)
  const isExporting = grid < 0
  return [
    {
      key: 'solar',
      icon: 'wb_sunny',
      tone: 'text-glow',
      label: 'Solar',
      power: solar > 0 ? powerText(solar) : '– W',
    },
    {
      key: 'grid',
      icon: isExporting ? 'upload' : 'electric_bolt',
      tone: isExporting ? 'text-good' : 'text-violet',
      label: isExporting ? 'Export' : 'Grid',
      power: powerText(Math.abs(grid)),
    },
    { key: 'home', icon: 'home', tone: 'text-info', label: 'Home', power: powerText(home) },
    {
      key: 'battery',
      tone: 'text-good',
      power: battery === 0 ? '' : powerText(Math.abs(battery)),
      ...batteryState(battery),
    },
  ].map((node) => ({ ...node, ...nodePositions[node.key as NodeKey] }) as FlowNode)
}

/**
 * Supplies the icon and label that the battery's entry in `nodesOf` leaves out.
 */
function batteryState(watts: number) {
  if (watts > 0) return { icon: 'battery_charging_full', label: 'Charging' }
  if (watts < 0) return { icon: 'battery_3_bar', label: 'Discharging' }
  return { icon: 'battery_full', label: 'Battery' }
}

/**
 * Returns a line for each connection in which power flows now. The grid's power is negative while
 * the home exports power, and the battery's while it discharges: the line then goes the other way.
 */
export function flowsOf(flow: Partial<Watts> | null): Flow[] {
  const { solar, grid, battery } = wattsOf(flow)
  // Returns a list, so that a connection without power adds nothing when it is spread. Opposite
  // directions get the same value with opposite signs, so at most one of them is drawn: -1500 for
  // the grid gives only `home-grid` with 1.5 kW.
  const lineBetween = (from: NodeKey, to: NodeKey, key: string, watts: number, tone: string) =>
    watts > 0
      ? [{ key, from: nodePositions[from], to: nodePositions[to], tone, power: powerText(watts) }]
      : []
  return [
    ...lineBetween('solar', 'home', 'solar-home', solar, 'text-glow'),
    ...lineBetween('grid', 'home', 'grid-home', grid, 'text-violet'),
    ...lineBetween('home', 'grid', 'home-grid', -grid, 'text-good'),
    ...lineBetween('home', 'battery', 'home-bat', battery, 'text-good'),
    ...lineBetween('battery', 'home', 'bat-home', -battery, 'text-good'),
  ]
}
