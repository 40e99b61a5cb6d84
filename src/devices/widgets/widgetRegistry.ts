/*
 * Maps the class of a device, as `widgetKind` returns it, to the Vue component that shows it. The
 * keys have to be in lower case, because `widgetKind` converts the class to lower case before the
 * lookup.
 */
import type { Component } from 'vue'
import AlarmWidget from './alarm/AlarmWidget.vue'
import BinarySensorWidget from './binarySensor/BinarySensorWidget.vue'
import CameraDeviceWidget from './camera/CameraDeviceWidget.vue'
import ClimateWidget from './climate/ClimateWidget.vue'
import CoverWidget from './cover/CoverWidget.vue'
import FanWidget from './fan/FanWidget.vue'
import GenericWidget from './generic/GenericWidget.vue'
import LightWidget from './light/LightWidget.vue'
import LockWidget from './lock/LockWidget.vue'
import MediaPlayerWidget from './media/MediaPlayerWidget.vue'
import SensorWidget from './sensor/SensorWidget.vue'
import StrikeLockWidget from './lock/StrikeLockWidget.vue'
import SwitchWidget from './switch/SwitchWidget.vue'
import ThermostatWidget from './thermostat/ThermostatWidget.vue'

/** The widget for each class of device. All other classes are shown by `GenericWidget`. */
export const widgets: Record<string, Component> = {
  light: LightWidget,
  switch: SwitchWidget,
  cover: CoverWidget,
  fan: FanWidget,
  climate: ClimateWidget,
  thermostat: ThermostatWidget,
  sensor: SensorWidget,
  binary_sensor: BinarySensorWidget,
  lock: LockWidget,
  strike_lock: StrikeLockWidget,
  alarm: AlarmWidget,
  camera: CameraDeviceWidget,
  media: MediaPlayerWidget,
}

/**
 * The class comes from the device's data. A plain lookup of a name such as `constructor` would
 * find a member that each object inherits, not a component, so only the record's own keys count.
 */
export const widgetFor = (kind: string): Component =>
  Object.hasOwn(widgets, kind) ? widgets[kind]! : GenericWidget
