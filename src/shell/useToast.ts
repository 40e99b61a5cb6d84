import { useToastStore, type ToastType } from './useToastStore'

/** Shows short messages to the user. Each function returns the toast's id. */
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
