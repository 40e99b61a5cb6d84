import { useToastStore, type ToastType } from './useToastStore'

/** Tells people how what they asked for went. Each call answers the toast's id. */
export function useToast() {
  const show = (type: ToastType) => (message: string, duration?: number) =>
    useToastStore().addToast({ type, message, ...(duration === undefined ? {} : { duration }) })
  return {
    success: show('success'),
    error: show('error'),
    warning: show('warning'),
    info: show('info'),
  }
}
