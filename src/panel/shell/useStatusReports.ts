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
  const thisPanel = useThisPanelStore()
  const toPercent = (share: number) => Math.round(share * 100)

  useIntervalFn(() => {
    thisPanel.sendHeartbeat()
    // Unknown values are undefined, so JSON leaves them out.
    thisPanel.updateSensorData({
      ambient_light: sensors.ambientLight.value,
      proximity: sensors.proximity.value,
      temperature: sensors.temperature.value,
      humidity: sensors.humidity.value,
      screen_brightness: screenBrightness.value < 0 ? undefined : toPercent(screenBrightness.value),
      volume: toPercent(getAudioVolume()),
      mute: thisPanel.muted,
      screen_state: !isAsleep(),
    })
  }, INTERVAL_MS)
}
