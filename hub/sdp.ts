/** Browsers hide their addresses behind `.local` names, which would have to be asked around for. */
export const isLocalName = (candidate: string) => candidate.includes('.local ')

export const withoutLocalNames = (sdp: string) =>
  sdp
    .split('\r\n')
    .filter((line) => !isLocalName(line))
    .join('\r\n')
