// Films, sounds and pictures of a library, played by themselves.

import { Films } from "../../../../host/media/exact/film/films"
import { LiveVideo } from "../../../../host/media/live/live-video"
import type { SourceFile } from "../../../../host/media/sources"
import { frameTime } from "../../../../host/sound/audio-clock"
import { previewMix } from "../../../../host/sound/preview-mix"
import { firstSecond } from "../../../../host/sound/scene/scene-sound"
import { fill, type Player, type PlayerOwner } from "./player"

export function openVideo(file: SourceFile, { onFrame, onFail }: PlayerOwner): Player {
  const video = new LiveVideo(file, {
    films: new Films(),
    onFrame: () => (video.hasFailed ? onFail() : onFrame()),
    onUnload() {},
  })
  // Only a clear "no" leaves the sound out; a file not known to have any is still tried.
  const sound = file.info.hasAudio === false ? undefined : soundOf(file)
  return {
    stand(time) {
      sound?.stop()
      video.stand(time)
    },
    play(time, rate) {
      // Backwards, the picture is stood at each new second instead of being played.
      if (rate < 0) {
        video.stand(time)
        return
      }
      sound?.play(time, rate)
      video.play(time, rate, sound ? previewMix.wakesFor(frameTime()) : 0)
    },
    paint(ctx) {
      const picture = video.picture()
      if (picture) fill(ctx, picture)
    },
    close() {
      sound?.stop()
      video.close()
    },
  }
}

export function openSound(file: SourceFile, { onFrame, onFail }: PlayerOwner): Player {
  const { stop, ...sound } = soundOf(file)
  // Decoding the first second shows whether the file can be heard at all. The error itself isn't
  // passed on as a reason.
  firstSecond(file).then(onFrame, () => onFail())
  return {
    ...sound,
    stand: stop,
    paint() {},
    close: stop,
  }
}

export function openStill({ url }: SourceFile, { onFrame, onFail }: PlayerOwner): Player {
  const image = new Image()
  // Set before src, or the request would go out without CORS and the picture could taint the
  // canvas.
  image.crossOrigin = "anonymous"
  image.src = url
  image.addEventListener("load", onFrame)
  image.addEventListener("error", () => onFail())
  return {
    stand() {},
    play() {},
    paint(ctx) {
      // A broken image is "complete" too, and drawing it would throw; its width of 0 tells it
      // apart.
      if (image.complete && image.naturalWidth > 0) fill(ctx, image)
    },
    close: () => image.removeAttribute("src"),
  }
}

/**
 * A file's sound as exports decode it, also where the browser's own player knows none. Whatever the scene on the timeline
 * does to its own sound, it is heard as it is.
 */
function soundOf(file: SourceFile) {
  // The mix is shared, so stop may silence it only if this sound was the one playing.
  let isPlaying = false
  return {
    play(to: number, rate: number): void {
      isPlaying = rate > 0
      if (!isPlaying) {
        previewMix.stopScene()
        return
      }
      previewMix.setMaster(1)
      // The mix counts in seconds heard, not seconds of the file. At speed 2, second 10 of a 60 s
      // file is 5 of 30. Without a known duration there is no end.
      const end = (file.info.duration ?? Number.POSITIVE_INFINITY) / rate
      const level = { gain: 1, pan: 0, lane: "" }
      previewMix.playScene(to / rate, [{ file, from: 0, to: end, sourceStart: 0, pace: rate, level }])
    },
    stop(): void {
      if (isPlaying) previewMix.stopScene()
      isPlaying = false
    },
  }
}
