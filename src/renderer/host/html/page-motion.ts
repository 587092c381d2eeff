// Whatever moves by itself in a page of markup, held at the composition's clock.

import { LATE_FRAME_S } from "../../../shared/time"

export class PageMotion {
  readonly #animations: Animation[]
  readonly #drawings: SVGSVGElement[]
  readonly #videos: { video: HTMLVideoElement; canPlay: Promise<boolean> }[]

  constructor(page?: ShadowRoot) {
    // An animation that has ended is no longer listed, so all are kept from the start.
    this.#animations = page?.getAnimations() ?? []
    this.#drawings = [...(page?.querySelectorAll("svg") ?? [])].filter((drawing) =>
      drawing.querySelector("animate, animateMotion, animateTransform, set"),
    )
    this.#videos = Array.from(page?.querySelectorAll("video") ?? [], (video) => ({ video, canPlay: canPlay(video) }))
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
    await Promise.all(
      this.#videos.map(async ({ video, canPlay }) => {
        if (!(await canPlay) || video.error) return
        const sought = firstOf([video, "seeked"], [video, "error"])
        const at = time + LATE_FRAME_S
        video.currentTime = video.loop ? at % video.duration : Math.min(at, video.duration)
        await sought
      }),
    )
  }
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
