import { useIntervalFn } from '@vueuse/core'
import { getAudioVolume } from '@/media/audio/audioQueue'
import { useThisPanelStore } from '../useThisPanelStore'
import { screenBrightness } from './screenBrightness'
import type { useDeviceSensors } from './useDeviceSensors'

const INTERVAL_MS = 30_000

/** Reports to the hub every 30 seconds that the panel is running, with its sensor values. */
export function useStatusReports(
  sensors: ReturnType<typeof useDeviceSensors>,
  isAsleep: () => boolean,
) {
  const self = useThisPanelStore()
  const percent = (share: number) => Math.round(share * 100)

  useIntervalFn(() => {
    self.sendHeartbeat()
    // Unknown values are undefined, so JSON leaves them out.
    self.updateSensorData({
      ambient_light: sensors.ambientLight.value,
      proximity: sensors.proximity.value,
      temperature: sensors.temperature.value,
      humidity: sensors.humidity.value,
      screen_brightness: screenBrightness.value < 0 ? undefined : percent(screenBrightness.value),
      volume: percent(getAudioVolume()),
      mute: self.muted,
      screen_state: !isAsleep(),
    })
  }, INTERVAL_MS)
}
