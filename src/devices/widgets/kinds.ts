/*
 * Maps a kind of device to the Vue component that shows it, with the generic widget as the
 * fallback.
 */
import type { Component } from 'vue'
import CoverWidget from './cover/CoverWidget.vue'
import FanWidget from './fan/FanWidget.vue'
import GenericWidget from './generic/GenericWidget.vue'
import LightWidget from './light/LightWidget.vue'
import LockWidget from './lock/LockWidget.vue'
import StrikeLockWidget from './lock/StrikeLockWidget.vue'
import SwitchWidget from './switch/SwitchWidget.vue'

/** The widget of each kind of device; any other kind has the generic one. */
const widgets: Record<string, Component> = {
  light: LightWidget,
  cover: CoverWidget,
  fan: FanWidget,
  lock: LockWidget,
  strike_lock: StrikeLockWidget,
  switch: SwitchWidget,
}

/**
 * The hasOwn check keeps a kind such as `constructor` from returning a member inherited from
 * Object.prototype.
 */
export const widgetFor = (kind: string): Component =>
  Object.hasOwn(widgets, kind) ? widgets[kind]! : GenericWidget
