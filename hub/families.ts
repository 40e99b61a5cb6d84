import { auth } from './auth'
import { devices } from './devices'
import { history } from './history'
import type { Family } from './hub'
import { pictures } from './pictures'
import { records } from './records'
import { system } from './system'

/**
 * Every family of calls that the hub answers; each later one is a file and a line here. The first
 * that knows a path answers: fixed ones below `/devices` stand before `devices`.
 */
export const families: Family[] = [auth, system, devices, history, pictures, records]
