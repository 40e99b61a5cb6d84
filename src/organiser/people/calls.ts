type StartCall = (userId: string, type: 'audio' | 'video') => void

/** People can't call each other yet. A conversation offers it as soon as something stands here. */
export const startCall = null as StartCall | null
