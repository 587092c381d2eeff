// Whatever moves by itself in a page of markup, held at the composition's clock.

import { LATE_FRAME_S } from "../../../shared/time"

interface PageVideo {
  video: HTMLVideoElement
  canPlay: Promise<boolean>
  /** The second that it stands at. */
  at: number
}

/** The browser tells no finer seconds of a film apart. */
const MICROSECOND = 1e-6

export class PageMotion {
  readonly #animations: Animation[]
  readonly #drawings: SVGSVGElement[]
  readonly #videos: PageVideo[]

  constructor(page?: ShadowRoot) {
    // An animation that has ended is no longer listed, so all are kept from the start.
    this.#animations = page?.getAnimations() ?? []
    this.#drawings = [...(page?.querySelectorAll("svg") ?? [])].filter((drawing) =>
      drawing.querySelector("animate, animateMotion, animateTransform, set"),
    )
    const videos = page?.querySelectorAll("video") ?? []
    this.#videos = Array.from(videos, (video) => ({ video, canPlay: canPlay(video), at: Number.NaN }))
    for (const animation of this.#animations) animation.pause()
    for (const drawing of this.#drawings) drawing.pauseAnimations()
  }

  get isStill(): boolean {
    return this.#animations.length + this.#drawings.length + this.#videos.length === 0
  }

  /** Resolves once everything stands as it does `time` seconds after the page's start. */
  async seek(time: number): Promise<void> {
    for (const animation of this.#animations) animation.currentTime = time * 1000
    for (const drawing of this.#drawings) drawing.setCurrentTime(time)
    await Promise.all(this.#videos.map((video) => seekVideo(video, time + LATE_FRAME_S)))
  }
}

async function seekVideo(page: PageVideo, time: number): Promise<void> {
  const { video, canPlay } = page
  if (!(await canPlay) || video.error) return
  const at = video.loop ? time % video.duration : Math.min(time, video.duration)
  // No new picture comes of it.
  if (Math.abs(at - page.at) < MICROSECOND) return
  page.at = at
  const landed = Promise.all([firstOf([video, "seeked"]), nextPicture(video)])
  const failed = firstOf([video, "error"])
  video.currentTime = at
  await Promise.race([landed, failed])
}

/** On a busy machine it comes after the event that tells of the seek. Sound alone has none. */
async function nextPicture(video: HTMLVideoElement): Promise<void> {
  if (video.videoWidth > 0) await new Promise((shown) => video.requestVideoFrameCallback(shown))
}

/** Asked right after the video came into the page, before it can have failed. */
async function canPlay(video: HTMLVideoElement): Promise<boolean> {
  const lastSource = [...video.querySelectorAll("source[src]")].at(-1)
  if (!video.src && !lastSource) return false
  await firstOf([video, "loadeddata"], [video, "error"], [lastSource ?? video, "error"])
  return video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA
}

const firstOf = (...events: [target: Element, name: string][]) =>
  new Promise((resolve) => {
    for (const [target, name] of events) target.addEventListener(name, resolve, { once: true })
  })
