/** Hubs keep icons as people once typed them: what can't be a name gives way to the usual one. */
export const iconName = (icon: string | null | undefined): string =>
  icon && /^\w+$/.test(icon) ? icon : 'home'
