/*
 * Registers the service worker, watches for a newer one taking over the page, and asks for
 * permission to show notifications. `setupPwa` runs the steps in this order because the push check
 * reads the permission and needs a registered worker. The steps log their own failures, so a
 * failed registration doesn't keep the user from being asked.
 */
import { isDesktopShell } from './runtimeConfig'
import { markOutdated } from './updates'
import { useAuthStore } from './useAuthStore'

const UPDATE_CHECK_INTERVAL_MS = 60_000

/**
 * Registers the service worker, which makes the app installable, and asks for permission to show
 * notifications. Never throws.
 */
export async function setupPwa(): Promise<void> {
  if (isDesktopShell()) {
    console.log('[PWA] Desktop shell: installable-app features are skipped')
    return
  }
  try {
    await registerServiceWorker()
    await requestNotificationPermission()
    await preparePushNotifications()
  } catch (error) {
    console.warn('[PWA] PWA initialization failed:', error)
  }
}

async function registerServiceWorker() {
  // Browsers have no service workers on plain HTTP pages, and most hubs use plain HTTP. The dev
  // server has no `/sw.js`.
  if (!('serviceWorker' in navigator) || import.meta.env.DEV) return
  const workers = navigator.serviceWorker
  // Has to be read before the registration, which can change the controller. On a first visit it
  // is false, so the first `controllerchange` only means that a worker was installed, and the page
  // isn't marked as outdated. From the second change on, a newer worker has replaced one that was
  // already in control.
  let hadWorker = workers.controller !== null
  try {
    const registration = await workers.register('/sw.js', { scope: '/' })
    console.log('[PWA] Service worker registered successfully:', registration)
    // Looks for a new worker every 60 seconds, as a page may stay open for a long time. A failed
    // check is ignored, because the next one tries again.
    window.setInterval(() => void registration.update().catch(() => {}), UPDATE_CHECK_INTERVAL_MS)
    workers.addEventListener('controllerchange', () => {
      if (hadWorker) {
        markOutdated()
        console.log('[PWA] Service worker updated, app will reload on next navigation')
      }
      hadWorker = true
    })
  } catch (error) {
    console.warn('[PWA] Service worker registration failed:', error)
  }
}

export async function requestNotificationPermission(): Promise<void> {
  if (!('Notification' in window)) {
    console.info('[PWA] Browser does not support notifications')
    return
  }
  if (Notification.permission === 'granted') {
    console.info('[PWA] Notification permission already granted')
    return
  }
  // After a refusal the browser would answer with "denied" without asking the user again.
  if (Notification.permission === 'denied') return
  try {
    console.log('[PWA] Notification permission:', await Notification.requestPermission())
  } catch (error) {
    console.warn('[PWA] Failed to request notification permission:', error)
  }
}

/** Checks whether push notifications could be received. There is no service yet that sends them. */
export async function preparePushNotifications(): Promise<void> {
  // The permission is read anew, so this function gives the right answer even when it is called on
  // its own.
  const isAllowed = 'Notification' in window && Notification.permission === 'granted'
  if (!('serviceWorker' in navigator) || !isAllowed) {
    console.info('[PWA] Push notifications not available')
    return
  }
  try {
    // `ready` resolves only once a worker is active, so the registration has to come first.
    const registration = await navigator.serviceWorker.ready
    if (!useAuthStore().isAuthenticated) {
      console.info('[PWA] User not authenticated, skipping device registration')
    } else if (!('pushManager' in registration)) {
      console.warn('[PWA] Browser does not support push notifications')
    } else {
      console.info('[PWA] Push notification setup ready (requires Firebase config)')
    }
  } catch (error) {
    console.warn('[PWA] Failed to register device for push:', error)
  }
}
