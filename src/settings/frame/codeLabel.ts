/** Turns `device_created` into "Device Created". */
export const codeLabel = (code: string): string =>
  code
    .split('_')
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')
