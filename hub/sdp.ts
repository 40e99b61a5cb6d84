/**
 * True for an address that the browser hides behind a `.local` name. The hub leaves these out,
 * because it would have to search the network to resolve them.
 */
export const isLocalName = (candidate: string) => candidate.includes('.local ')

export const withoutLocalNames = (sdp: string) =>
  sdp
    .split('\r\n')
    .filter((line) => !isLocalName(line))
    .join('\r\n')
