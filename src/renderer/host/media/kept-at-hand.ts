// How much of what it has decoded a page keeps at hand, so that nobody waits for it a second time.

/** In GB, rounded to a power of two. */
const { deviceMemory = 8 } = (globalThis.navigator ?? {}) as { deviceMemory?: number }

/** On a machine with 8 GB, the browser and the person's other programs leave little to spare. */
export const hasLittleMemory = deviceMemory <= 8

const share = hasLittleMemory ? 0.5 : 1

/** Players that stand ready. Each keeps a decoder and seconds of its film, some 50 MB at 1080p and more at 4K. */
export const MOST_PLAYERS = 8 * share

/** What the pictures may take that no element shows right now. */
export const SPARE_PICTURE_BYTES = (256 << 20) * share
