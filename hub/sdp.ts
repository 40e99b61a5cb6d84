/**
 * True for an ICE candidate whose address the browser hides behind a `.local` name. The hub leaves
 * out such candidates, because it would have to search the network for their addresses.
 */
export const isLocalName = (candidate: string) => candidate.includes('.local ')

export const withoutLocalNames = (sdp: string) =>
  sdp
    .split('\r\n')
    .filter((line) => !isLocalName(line))
    .join('\r\n')
