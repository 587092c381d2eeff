// Films, sounds and pictures of a library, played by themselves.

import { Films } from "../../../../host/media/exact/films"
import { LiveVideo, unload } from "../../../../host/media/live/live-video"
import type { SourceFile } from "../../../../host/media/sources"
import { previewMix } from "../../../../host/sound/preview-mix"
import { fill, type Player, type PlayerOwner } from "./player"

export function openVideo(file: SourceFile, { onFrame, onFail }: PlayerOwner): Player {
  const video = new LiveVideo(file, {
    isHeard: true,
    films: new Films(),
    onFrame: () => (video.hasFailed ? onFail() : onFrame()),
    onUnload: (element) => previewMix.release(element),
  })
  const { start, position } = watchPosition(video.element)
  return {
    stand: (time) => video.stand(time),
    play(time, rate) {
      if (rate < 0) {
        video.stand(time)
        return
      }
      if (!video.isPlaying) start()
      if (file.info.hasAudio !== false) hear(video.element)
      video.play(time, rate)
    },
    position,
    paint(ctx) {
      const picture = video.picture()
      if (picture) fill(ctx, picture)
    },
    close: () => video.close(),
  }
}

export function openSound({ url }: SourceFile, { onFrame, onFail }: PlayerOwner): Player {
  const element = new Audio()
  element.crossOrigin = "anonymous"
  element.preload = "auto"
  element.src = url
  element.addEventListener("error", () => element.hasAttribute("src") && onFail())
  element.addEventListener("loadedmetadata", onFrame)

  const { start, position } = watchPosition(element)

  function stand(time: number): void {
    element.pause()
    if (Math.abs(element.currentTime - time) > 0.001) element.currentTime = time
  }
  return {
    stand,
    play(time, rate) {
      if (rate < 0) {
        stand(time)
        return
      }
      hear(element)
      if (element.playbackRate !== rate) element.playbackRate = rate
      if (element.paused && !element.ended) {
        start()
        element.play().catch(() => {})
      }
    },
    position,
    paint() {},
    close() {
      previewMix.release(element)
      unload(element)
    },
  }
}

export function openStill({ url }: SourceFile, { onFrame, onFail }: PlayerOwner): Player {
  const image = new Image()
  image.crossOrigin = "anonymous"
  image.src = url
  image.addEventListener("load", onFrame)
  image.addEventListener("error", () => onFail())
  return {
    stand() {},
    play() {},
    paint(ctx) {
      if (image.complete && image.naturalWidth > 0) fill(ctx, image)
    },
    close: () => image.removeAttribute("src"),
  }
}

/** Brings the element into the mix as it is, whatever the scene on the timeline does to its own sound. */
function hear(element: HTMLMediaElement): void {
  element.muted = false
  previewMix.setMaster(1)
  previewMix.route(element, { gain: 1, pan: 0, lane: "" })
}

/** Without a word from the element for so long, it stands still. */
const STUCK_MS = 400

/**
 * Tells where an element that plays has come to. One whose sound finds no way out, as on a machine without a sound card,
 * stays where it is: then nothing is told until it starts anew, and the monitor's clock goes on by itself.
 */
function watchPosition(element: HTMLMediaElement) {
  let last = Number.NaN
  let movedAt = 0
  let isStuck = false
  return {
    start(): void {
      movedAt = performance.now()
      isStuck = false
    },
    position(): number | undefined {
      if (element.ended) return Infinity
      const now = performance.now()
      if (element.currentTime !== last) movedAt = now
      last = element.currentTime
      isStuck ||= now - movedAt > STUCK_MS && element.readyState >= HTMLMediaElement.HAVE_FUTURE_DATA
      return isStuck || element.error ? undefined : last
    },
  }
}
