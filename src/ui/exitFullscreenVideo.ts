/** iPhones show full-screen videos in a native player with methods of its own. */
interface PhoneVideo extends HTMLVideoElement {
  webkitDisplayingFullscreen?: boolean
  webkitExitFullscreen?: () => void
}

const LEAVING_MS = 3000
let exitedAt = -Infinity

/**
 * True for 3 s after the app has ended a video's full screen, for example because the doorbell
 * rings. The user may press Escape at the same moment to leave the video, and that mustn't reject
 * the call.
 */
export const justExitedFullscreen = () => performance.now() - exitedAt < LEAVING_MS

/**
 * Leaves a video's full screen. Otherwise the video would cover everything else, and the user would
 * hear the doorbell but not see who is there.
 */
export async function exitFullscreenVideo() {
  for (const video of document.querySelectorAll<PhoneVideo>('video')) {
    if (video.webkitDisplayingFullscreen) video.webkitExitFullscreen?.()
  }
  if (!(document.fullscreenElement instanceof HTMLVideoElement)) return
  exitedAt = performance.now()
  await document.exitFullscreen().catch(() => {})
  // A dialog that opened below the video couldn't take the focus. Focus it now, otherwise keys
  // would go to the page beneath it.
  const dialogs = document.querySelectorAll<HTMLElement>('[role=dialog], [role=alertdialog]')
  ;[...dialogs].at(-1)?.focus()
}
