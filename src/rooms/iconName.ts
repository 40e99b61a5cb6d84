/**
 * Returns the stored name of an icon, or "home" if the text can't be a name. Hubs store any text
 * that a user types.
 */
export const iconName = (icon: string | null | undefined): string =>
  icon && /^\w+$/.test(icon) ? icon : 'home'
