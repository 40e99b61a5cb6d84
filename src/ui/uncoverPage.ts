/** iPhones show a film that fills the screen in a player of their own. */
interface PhoneVideo extends HTMLVideoElement {
  webkitDisplayingFullscreen?: boolean
  webkitExitFullscreen?: () => void
}

const LEAVING_MS = 3000
let uncoveredAt = -Infinity

/** Whoever hears the bell leaves the film by himself, too: that Escape is no answer to it. */
export const wasJustUncovered = () => performance.now() - uncoveredAt < LEAVING_MS

/** A film that fills the screen lies above all else: one would hear who rings, and see nobody. */
export async function uncoverPage() {
  for (const video of document.querySelectorAll<PhoneVideo>('video')) {
    if (video.webkitDisplayingFullscreen) video.webkitExitFullscreen?.()
  }
  if (!(document.fullscreenElement instanceof HTMLVideoElement)) return
  uncoveredAt = performance.now()
  await document.exitFullscreen().catch(() => {})
  // What opened below the film couldn't take the focus: keys would go to what lies beneath it.
  const dialogs = document.querySelectorAll<HTMLElement>('[role=dialog], [role=alertdialog]')
  ;[...dialogs].at(-1)?.focus()
}
