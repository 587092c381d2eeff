// The video elements that a preview plays, and those that load before anyone asks for them.

import { LATE_FRAME_S } from "../../../../shared/time"
import { mediaUrl } from "../../media-url"

/** A second of a film, on the clock of the element that plays it. */
export interface FilmPlace {
  path: string
  stamp?: string
  time: number
}

const LAST = "pelmor:films"
/** By then the window shows what it opened with. */
const OPENS_MS = 5000
/** So long after its first try a seek is tried again. */
const SEEKS_MS = 1000

/** Those that nobody has asked for yet, by address. */
const ahead = new Map<string, HTMLVideoElement>()

/** Notes what the window's picture is made of as it closes. */
export function rememberFilms(places: readonly FilmPlace[]): void {
  try {
    localStorage.setItem(LAST, JSON.stringify(places))
  } catch {}
}

/**
 * Begins to load the films that the last window ended with: this one most likely begins with them, and they take longer
 * than the code that shows them.
 */
export function openRemembered(): void {
  const kept = localStorage.getItem(LAST) ?? "[]"
  // Should one of them end this window, the next one stays clear of it.
  localStorage.removeItem(LAST)
  for (const { path, stamp, time } of JSON.parse(kept) as FilmPlace[]) {
    const url = mediaUrl(path, stamp)
    // Of several places in one film the first is drawn first.
    if (!ahead.has(url)) ahead.set(url, createVideo(url, time))
  }
  setTimeout(() => {
    for (const element of ahead.values()) unload(element)
    ahead.clear()
  }, OPENS_MS)
}

/** Gives an element that loads the film, or has done so already, and then stands somewhere in it. */
export function openVideo(url: string, time: number): HTMLVideoElement {
  const opened = ahead.get(url)
  ahead.delete(url)
  return opened && !opened.error ? opened : createVideo(url, time)
}

/** Reacts once the element knows what it plays, or has its first picture. */
export function whenLoaded(element: HTMLVideoElement, what: "loadedmetadata" | "loadeddata", react: () => void): void {
  const { HAVE_METADATA, HAVE_CURRENT_DATA } = HTMLMediaElement
  const isLoaded = element.readyState >= (what === "loadeddata" ? HAVE_CURRENT_DATA : HAVE_METADATA)
  if (isLoaded) queueMicrotask(react)
  else element.addEventListener(what, react, { once: true })
}

/** Within the frame of a second, which may begin a little late. The first one never does. */
export const withinFrame = (time: number) => (time > 0 ? time + LATE_FRAME_S : 0)

/** Makes an element let go of its file and decoder. */
export function unload(element: HTMLMediaElement): void {
  element.pause()
  element.removeAttribute("src")
  element.load()
}

function createVideo(url: string, time: number): HTMLVideoElement {
  const element = document.createElement("video")
  // Without it the picture could not be read, and the mix would hear silence.
  element.crossOrigin = "anonymous"
  element.preload = "auto"
  element.playsInline = true
  element.muted = true
  // To keep the pitch takes sound ahead of its time: each change of speed would hold up the picture.
  element.preservesPitch = false
  seekUntilThere(element)
  element.src = url
  if (time > 0) element.currentTime = withinFrame(time)
  return element
}

/**
 * Of many players that stand still the browser puts some to sleep, also in the middle of a seek, which then never ends. Each
 * try has twice as long as the one before: it begins anew.
 */
function seekUntilThere(element: HTMLVideoElement): void {
  let waitsMs = SEEKS_MS
  let waiting: ReturnType<typeof setTimeout> | undefined
  const wait = () => {
    clearTimeout(waiting)
    waiting = setTimeout(() => {
      if (!element.seeking) return
      // One that plays stays awake.
      if (!element.paused) return wait()
      waitsMs *= 2
      const { currentTime } = element
      element.currentTime = currentTime
    }, waitsMs)
  }
  element.addEventListener("seeking", wait)
  element.addEventListener("seeked", () => {
    clearTimeout(waiting)
    waitsMs = SEEKS_MS
  })
}
