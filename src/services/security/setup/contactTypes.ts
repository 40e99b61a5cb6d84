import type { EmergencyContact, EmergencyContactType } from '../types'

type Tone = 'good' | 'info' | 'warn' | 'violet' | 'accent' | 'neutral'

export interface ContactLook {
  icon: string
  tone: Tone
  text: string
}

const contactLooks: Record<EmergencyContactType, ContactLook & { label: string }> = {
  SMS: { label: 'SMS', icon: 'sms', tone: 'good', text: 'text-good' },
  CALL: { label: 'Phone Call', icon: 'call', tone: 'info', text: 'text-info' },
  EMAIL: { label: 'Email', icon: 'email', tone: 'warn', text: 'text-warn' },
  WEBHOOK: { label: 'Webhook', icon: 'webhook', tone: 'violet', text: 'text-violet' },
  PUSH: {
    label: 'Push Notification',
    icon: 'notifications',
    tone: 'accent',
    text: 'text-accent',
  },
}

export const contactTypes = Object.entries(contactLooks).map(([type, { label, icon }]) => ({
  value: type as EmergencyContactType,
  label,
  icon,
}))

export const contactLook = (type: string): ContactLook =>
  Object.hasOwn(contactLooks, type)
    ? contactLooks[type as EmergencyContactType]
    : { icon: 'contact_phone', tone: 'neutral', text: 'text-muted' }

export interface ContactForm {
  contactType: EmergencyContactType
  name: string
  /** The phone number, or the e-mail address for the type `EMAIL`. */
  phone: string
  url: string
  autoCall: boolean
  delay: number | null
}

export const emptyContactForm = (): ContactForm => ({
  contactType: 'SMS',
  name: '',
  phone: '',
  url: '',
  autoCall: true,
  delay: 0,
})

/** The field that each type needs to reach the contact, and the error message if it is empty. */
const requiredFields: Partial<
  Record<EmergencyContactType, { field: 'phone' | 'url'; missing: string }>
> = {
  SMS: { field: 'phone', missing: 'Enter a phone number' },
  CALL: { field: 'phone', missing: 'Enter a phone number' },
  EMAIL: { field: 'phone', missing: 'Enter an email address' },
  WEBHOOK: { field: 'url', missing: 'Enter a URL' },
}

/**
 * Returns the error message if the phone number, e-mail address or URL is missing, or else an empty
 * string.
 */
export function contactError(form: ContactForm): string {
  const requiredField = requiredFields[form.contactType]
  return requiredField && !form[requiredField.field].trim() ? requiredField.missing : ''
}

export const contactOf = (form: ContactForm, zoneId: string): Omit<EmergencyContact, 'id'> => ({
  zoneId,
  contactType: form.contactType,
  contactName: form.name,
  phoneNumber: form.phone || null,
  apiEndpoint: form.url || null,
  autoCall: form.autoCall,
  callDelaySeconds: form.delay ?? 0,
  enabled: true,
})
