/**
 * Returns the icon's name. Hubs store whatever a user once typed: if that can't be a name, returns
 * "home".
 */
export const iconName = (icon: string | null | undefined): string =>
  icon && /^\w+$/.test(icon) ? icon : 'home'
