// One video element, kept where its clip is. It plays by itself while the clip does; else it is sought frame by frame.

import { hasCard } from "../../shaders/processor-grades"
import type { Films } from "../exact/film/films"
import type { SourceFile } from "../sources"
import { KeepStep } from "./keep-step"
import { type FilmPlace, openVideo, unload, whenLoaded, withinFrame } from "./open-video"
import { ReadFilm } from "./read-film"

/** A video of the last build stands in for one whose frame is at most this far away. */
export const NEAR_SEEK_S = 0.5
/** The old picture of a replaced film stands in for the new one for so long. */
const OUTGOING_MS = 3000

/** Where a film is better read than played, that begins so long after its first picture at the latest. */
const READS_WITHIN_MS = 100

/**
 * A picture is drawn as soon as its time has come, and has to be there by then. But a browser may stay with the frame before
 * for up to half its length: the element is ahead by that, unless frames are long, and by a little more.
 */
const LONGEST_STAY_S = 0.021
const AHEAD_S = 0.002

const spares: OffscreenCanvas[] = []
const MOST_SPARES = 4

export interface LiveVideoOwner {
  films: Films
  /** A picture arrived. */
  onFrame(): void
  onUnload(element: HTMLVideoElement): void
}

export class LiveVideo {
  element: HTMLVideoElement
  usedAt = 0
  /** When it was last drawn, on the clock of animation frames. */
  drawnAt = Number.NEGATIVE_INFINITY
  #file: SourceFile
  #step: KeepStep
  /** Where its frames don't come from the element. */
  #read: ReadFilm | undefined
  /** What the element shows is the film's picture. */
  #isShown = true
  /** The second of the film that was asked for last. */
  #time = 0
  #outgoing: { element: HTMLVideoElement; until: number } | undefined
  /** Where it is being sought to, and where to after that. */
  #seeking: number | undefined
  #wanted: number | undefined
  #held: OffscreenCanvas | undefined
  #isClosed = false

  constructor(
    file: SourceFile,
    public owner: LiveVideoOwner,
  ) {
    this.#file = file
    this.element = this.#open(file.url)
    this.#step = new KeepStep(this.element, file.info.hasAudio !== false)
  }

  get isPlaying(): boolean {
    return !this.element.paused
  }

  get #clockStart(): number {
    return this.#file.info.clockStart ?? 0
  }

  /** The element has nothing more to give. */
  get #isReadAlone(): boolean {
    return Boolean(this.#read?.picture)
  }

  /** Nobody can decode the film. */
  get hasFailed(): boolean {
    return this.#read?.hasFailed ?? false
  }

  /** A replaced film has a new address. */
  load(file: SourceFile, time: number): void {
    if (file.url === this.#file.url) return
    this.#endOutgoing()
    if (this.element.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA) {
      this.#outgoing = { element: this.element, until: performance.now() + OUTGOING_MS }
      this.element.pause()
    } else this.#unload(this.element)
    this.#landed()
    this.#wanted = undefined
    this.#endRead()
    this.#file = file
    this.#time = time
    this.element = this.#open(file.url, time)
    this.#step = new KeepStep(this.element, file.info.hasAudio !== false)
  }

  /** What there is to draw now. */
  picture(): CanvasImageSource | null {
    if (this.#read && (this.#read.picture || !this.#isShown)) return this.#read.picture
    const hasFrame = this.element.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA
    if (this.#outgoing) {
      if (!hasFrame && performance.now() < this.#outgoing.until) return this.#outgoing.element
      this.#endOutgoing()
    }
    if (this.#seeking !== undefined) return this.#held ?? null
    return hasFrame ? this.element : null
  }

  /** Where what it shows is found again. */
  get place(): FilmPlace {
    const { abs: path, stamp } = this.#file
    return { path, stamp, time: this.#time + this.#clockStart }
  }

  /** How many seconds of the film the picture is behind the one that was asked for. */
  get late(): number {
    if (this.#read?.picture) return this.#read.late
    return this.isPlaying ? Math.max(0, this.#time + this.#clockStart - this.element.currentTime) : 0
  }

  /** It is about to play on from there: its next frames are read. */
  prepare(time: number): void {
    this.#time = time
    this.#read?.show(time, true)
  }

  /** Plays on from a second of the film, at that speed, once so many seconds have passed. */
  play(time: number, pace: number, waitsS = 0): void {
    this.prepare(time)
    if (this.#isReadAlone) return
    const place = time + this.#clockStart
    const staysS = Math.min(0.5 / ((this.#file.info.fps || 30) * pace), LONGEST_STAY_S)
    const startsInS = waitsS - AHEAD_S - staysS
    if (this.#step.waits(place, startsInS)) this.#seek(place)
    else this.#step.play(place - startsInS * pace, pace, (to) => this.#seek(to))
  }

  /** It is drawn so much smaller than it is: by half that many times. */
  fit(halvings: number): void {
    this.#read?.fit(halvings)
  }

  /** Stands still on the frame at a second of the film. */
  stand(time: number): void {
    this.#time = time
    this.#read?.show(time, false)
    if (this.#isReadAlone) return
    if (!this.element.paused) this.element.pause()
    this.#seek(time + this.#clockStart)
  }

  close(): void {
    this.#isClosed = true
    this.#endOutgoing()
    this.#endRead()
    this.#landed()
    this.#unload(this.element)
  }

  #seek(time: number): void {
    // The element stops at the film's end, and would be sought beyond it for ever.
    const target = Math.min(withinFrame(time), this.element.duration || Infinity)
    if (this.#seeking !== undefined) {
      // One after the other: a seek that is cut off by the next never shows anything.
      this.#wanted = target === this.#seeking ? undefined : time
      return
    }
    const { element } = this
    if (Math.abs(element.currentTime - target) < 1e-4) return
    if (element.readyState === HTMLMediaElement.HAVE_NOTHING) {
      // Where it begins, once it is there.
      element.currentTime = target
      return
    }
    // What showed before stands in for the frame until that is there.
    if (element.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA) this.#held = copyOf(element)
    this.#seeking = target
    element.currentTime = target
  }

  #landed(): void {
    this.#seeking = undefined
    if (this.#held && spares.length < MOST_SPARES) spares.push(this.#held)
    this.#held = undefined
  }

  #open(url: string, time = 0): HTMLVideoElement {
    const element = openVideo(url, time + this.#clockStart)
    const readInstead = (isShown: boolean) => {
      if (element !== this.element || this.#isClosed) return
      this.#isShown = isShown
      if (this.#read) return
      const read = new ReadFilm(this.#file, this.owner.films, () => {
        if (this.#isReadAlone && element.hasAttribute("src")) this.#unload(element)
        this.owner.onFrame()
      })
      this.#read = read
      // Whoever stands still asks only once.
      read.show(this.#time, this.isPlaying)
      this.owner.onFrame()
    }
    element.addEventListener("error", () => readInstead(false))
    // One whose pictures alone it can't decode plays as if it had none, and some it shows in a way of its own.
    const shows = () => element.videoWidth > 0 && !this.#file.info.playsOtherwise
    whenLoaded(element, "loadedmetadata", () => shows() || readInstead(false))
    const readWithoutCard = async () => {
      const film = await this.owner.films.open(this.#file)
      if (film && !(await hasCard())) readInstead(true)
    }
    whenLoaded(element, "loadeddata", () => {
      this.owner.onFrame()
      // At once, it would hold up the element's first picture.
      requestIdleCallback(readWithoutCard, { timeout: READS_WITHIN_MS })
    })
    element.addEventListener("seeked", () => {
      if (element !== this.element) return
      const wanted = this.#wanted
      this.#landed()
      this.#wanted = undefined
      if (wanted !== undefined) this.#seek(wanted)
      this.owner.onFrame()
    })
    return element
  }

  #endRead(): void {
    this.#read?.close()
    this.#read = undefined
    this.#isShown = true
  }

  #endOutgoing(): void {
    if (this.#outgoing) this.#unload(this.#outgoing.element)
    this.#outgoing = undefined
  }

  #unload(element: HTMLVideoElement): void {
    this.owner.onUnload(element)
    unload(element)
  }
}

function copyOf(video: HTMLVideoElement): OffscreenCanvas {
  const { videoWidth: width, videoHeight: height } = video
  const canvas = spares.pop() ?? new OffscreenCanvas(width, height)
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
  canvas.getContext("2d")!.drawImage(video, 0, 0)
  return canvas
}
