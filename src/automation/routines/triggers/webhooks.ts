import { apiPath } from '@/core/apiPath'
import { getRuntimeConfig } from '@/core/runtimeConfig'
import { apiSend } from '@/core/transport'

/** Where other services start routines: beside the API, without a credential. */
export const getWebhookBaseUrl = () =>
  `${getRuntimeConfig().apiUrl.replace(/\/api\/?$/, '')}/webhooks`

/** Gives the trigger a new address; the old one is dead from then on. */
export const regenerateWebhook = (triggerId: string) =>
  apiSend<{ hookId: string }>('POST', apiPath`/routines/triggers/${triggerId}/regenerate-hook`)
