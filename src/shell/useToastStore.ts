/*
 * Holds the visible toasts in the order in which they were added. addToast gives a toast its id
 * and starts the timer that later removes it through removeToast.
 */
import { defineStore } from 'pinia'
import { ref } from 'vue'

export type ToastType = 'success' | 'error' | 'warning' | 'info'

export interface Toast {
  id: string
  type: ToastType
  message: string
  /** Milliseconds until the toast closes by itself. */
  duration?: number
}

export const useToastStore = defineStore('toast', () => {
  const toasts = ref<Toast[]>([])

  function addToast(toast: Omit<Toast, 'id'>): string {
    const id = `toast-${Date.now()}-${Math.random().toString(36).slice(2, 11)}`
    toasts.value.push({ ...toast, id })
    // `??` keeps a duration of 0. The timer goes on if the toast is removed earlier, and then
    // finds no toast with its id.
    window.setTimeout(
      () => removeToast(id),
      toast.duration ?? (toast.type === 'error' ? 5000 : 3000),
    )
    return id
  }

  function removeToast(id: string) {
    toasts.value = toasts.value.filter((toast) => toast.id !== id)
  }

  function clearAll() {
    toasts.value = []
  }

  return { toasts, addToast, removeToast, clearAll }
})
