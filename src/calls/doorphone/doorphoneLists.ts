/*
 * Loads the doorphones and the call history, and keeps them up to date through hub events. An
 * ended call is changed within the loaded history, while a changed auto-answer setting makes the
 * doorphones load again. Failures of the history and of the settings go to the caller's `error`,
 * but a failed load of the doorphones is only logged. Both loaders check after waiting whether
 * their answer still counts, because the session may have ended meanwhile.
 */
import { computed, ref, shallowRef, type Ref } from 'vue'
import type { Camera } from '@/cameras/types'
import { useCamerasStore } from '@/cameras/useCamerasStore'
import { apiPath, withQuery } from '@/core/apiPath'
import { latestWins } from '@/core/async'
import { onHubEvent } from '@/core/hubEvents'
import { parseRecords } from '@/core/parseRecords'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiJson, apiSend } from '@/core/transport'
import type { AutoAnswer, IntercomCall, SipDevice, SipSettings } from './types'

const PAGE_SIZE = 50

/**
 * Undefined means that the record has the setting under neither name. Callers treat that
 * differently from false.
 */
const autoAnswerOf = (camera?: AutoAnswer) => camera?.sip_auto_answer ?? camera?.sipAutoAnswer

/** The doorphones and the history of their calls. This is a part of `useIntercomStore`. */
export function doorphoneLists(error: Ref<string | null>) {
  const callHistory = shallowRef<IntercomCall[]>([])
  const historyTotal = ref(0)
  const historyLoading = ref(false)
  const sipDevices = shallowRef<SipDevice[]>([])
  const devicesLoading = ref(false)
  const onlineDevices = computed(() =>
    sipDevices.value.filter(({ liveStatus }) => liveStatus?.online),
  )
  /** Some hubs send this setting only in the camera's record, and not with the doorphone. */
  function hasAutoAnswer(cameraId: string): boolean {
    const device = sipDevices.value.find(({ id }) => id === cameraId)
    const camera: (Camera & AutoAnswer) | undefined = useCamerasStore().getCamera(cameraId)
    // The doorphone's own false wins over the camera's true, because `??` only skips null and
    // undefined.
    return (autoAnswerOf(device) ?? autoAnswerOf(camera)) === true
  }
  const deviceLoads = latestWins()

  async function loadCallHistory(limit = PAGE_SIZE, offset = 0) {
    const isSame = sameSession()
    historyLoading.value = true
    try {
      const path = withQuery('/intercom/calls', { limit, offset })
      const answer = await apiJson<{ calls?: unknown; total?: number } | null>(path)
      if (!isSame()) return
      const calls = parseRecords<IntercomCall>(answer?.calls, 'id')
      // Offset 0 replaces the list, and any other offset appends. With pages of 50, the second
      // call therefore needs offset 50, or calls would be missing or doubled.
      callHistory.value = offset === 0 ? calls : [...callHistory.value, ...calls]
      historyTotal.value = answer?.total ?? callHistory.value.length
    } catch (reason) {
      if (!isSame()) return
      console.error('[IntercomStore] Error loading call history:', reason)
      error.value = 'Failed to load call history'
    } finally {
      // After the session's end, the flag may already belong to a load of the next session.
      if (isSame()) historyLoading.value = false
    }
  }

  async function loadSIPDevices() {
    const isLatest = deviceLoads()
    devicesLoading.value = true
    try {
      const devices = parseRecords<SipDevice>(await apiJson('/intercom/devices'), 'id')
      if (!isLatest()) return
      sipDevices.value = devices
      // `hasAutoAnswer` needs the cameras' records if a doorphone's entry lacks the setting.
      if (devices.some((device) => autoAnswerOf(device) === undefined)) {
        // The doorphones are already shown at this point, but `devicesLoading` stays true until
        // the cameras are there too.
        await useCamerasStore().initialize()
      }
    } catch (reason) {
      if (isLatest()) console.error('[IntercomStore] Error loading SIP devices:', reason)
    } finally {
      if (isLatest()) devicesLoading.value = false
    }
  }

  async function updateSIPSettings(cameraId: string, settings: SipSettings) {
    try {
      await apiSend('PATCH', apiPath`/intercom/cameras/${cameraId}/sip`, {
        sip_enabled: settings.sipEnabled,
        sip_username: settings.sipUsername,
        sip_door_open_method: settings.sipDoorOpenMethod,
        sip_auto_answer: settings.sipAutoAnswer,
      })
    } catch (reason) {
      error.value = (reason as Error).message || 'Failed to update SIP settings'
      throw reason
    }
    await loadSIPDevices()
  }

  onHubEvent<{ callId: string; reason?: string }>('intercom:call_ended', ({ callId, reason }) => {
    const status = reason === 'rejected' ? 'rejected' : 'ended'
    const endedAt = new Date().toISOString()
    // A `shallowRef` only notices a new array, so the call is copied and not changed in place.
    callHistory.value = callHistory.value.map((call) =>
      call.id === callId ? { ...call, status, endedAt } : call,
    )
  })

  // Load the list again if a doorphone's auto-answer was turned on or off on another page or
  // device.
  onHubEvent<AutoAnswer & { cameraId: string }>('camera:updated', (camera) => {
    const isOn = autoAnswerOf(camera)
    // An event without the setting is ignored, and so is one that repeats the known value.
    if (isOn !== undefined && isOn !== hasAutoAnswer(camera.cameraId)) void loadSIPDevices()
  })

  onSessionEnd(() => {
    // Without this, a response that is still on its way could fill the emptied list again.
    deviceLoads.drop()
    callHistory.value = []
    historyTotal.value = 0
    historyLoading.value = false
    sipDevices.value = []
    devicesLoading.value = false
  })

  return {
    callHistory,
    historyTotal,
    historyLoading,
    sipDevices,
    devicesLoading,
    onlineDevices,
    hasAutoAnswer,
    loadCallHistory,
    loadSIPDevices,
    updateSIPSettings,
  }
}
