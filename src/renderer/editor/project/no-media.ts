import type { PreviewMedia } from "./picture"

/** Stands in for the media of files until there is a provider. */
export function noMedia(): PreviewMedia {
  return {
    live: true,
    playing: false,
    version: 0,
    info: () => undefined,
    transcript: () => null,
    image: () => null,
    frame: () => null,
    html: () => null,
    pauseAll() {},
    prune() {},
    dispose() {},
    refreshFiles: async () => [],
    syncAudio() {},
    droppedFrames: () => 0,
  }
}
