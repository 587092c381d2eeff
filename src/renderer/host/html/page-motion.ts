// Whatever moves by itself in a page of markup, held at the composition's clock.

export class PageMotion {
  readonly #animations: Animation[]
  readonly #videos: HTMLVideoElement[]
  readonly #drawings: SVGSVGElement[]

  constructor(page?: ShadowRoot) {
    // An animation that has ended is no longer listed, so all are kept from the start.
    this.#animations = page?.getAnimations() ?? []
    this.#videos = [...(page?.querySelectorAll("video") ?? [])]
    this.#drawings = [...(page?.querySelectorAll("svg") ?? [])].filter((drawing) =>
      drawing.querySelector("animate, animateMotion, animateTransform, set"),
    )
    for (const animation of this.#animations) animation.pause()
    for (const drawing of this.#drawings) drawing.pauseAnimations()
    for (const video of this.#videos) video.muted = true
  }

  get isStill(): boolean {
    return this.#animations.length + this.#videos.length + this.#drawings.length === 0
  }

  async seek(time: number): Promise<void> {
    for (const animation of this.#animations) animation.currentTime = time * 1000
    for (const drawing of this.#drawings) drawing.setCurrentTime(time)
    await Promise.all(this.#videos.map((video) => seekVideo(video, time)))
  }
}

/** Resolves once the video shows that time, or can't show anything. */
async function seekVideo(video: HTMLVideoElement, time: number): Promise<void> {
  if (!(await isLoaded(video))) return
  const target = video.loop ? time % video.duration : Math.min(time, video.duration)
  const sought = new Promise((resolve) => video.addEventListener("seeked", resolve, { once: true }))
  video.currentTime = target
  await sought
}

function isLoaded(video: HTMLVideoElement): Promise<boolean> | boolean {
  if (video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA) return true
  const hasSource = video.currentSrc || video.src || video.querySelector("source[src]")
  if (!hasSource || video.error) return false
  return new Promise((resolve) => {
    video.addEventListener("loadeddata", () => resolve(true), { once: true })
    // A source element fails by itself; it is the last that ends the search.
    for (const element of [video, ...video.querySelectorAll("source:last-of-type")]) {
      element.addEventListener("error", () => resolve(false), { once: true })
    }
  })
}
