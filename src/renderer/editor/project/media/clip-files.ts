// Waveforms and small pictures of the open project's files, read once and shared by all that show them. They are kept by
// something that changes with the file.

import { createSignal } from "solid-js"
import type { EditorProject } from "../editor-project"
import { perProject } from "../per-project"
import { ReadingOrder, type Sight } from "./reading-order"

export interface ClipFile {
  src: string
  /** Where it loads from now, which names its bytes. */
  url: string
}

export interface Peaks {
  /** One for each stretch: the square root of its loudest sample. */
  bytes: Uint8Array
  /** The amplitude of its loudest moment. */
  loudest: number
}

export const PEAKS_PER_SECOND = 50

/** Pictures are on a grid of this many seconds. */
const STEP_S = 0.5

const NEARBY_S = 5

/** Some 40 MB. */
const MOST_PICTURES = 4000

/** How many seconds earlier or later than its moment a picture may be: some are quicker to have. */
type Spare = [earlyS: number, lateS: number]

interface Picture {
  image: HTMLImageElement
  spare: Spare
}

/** What a file has given so far. Null is an answer too: there is nothing. */
interface Kept {
  peaks?: Peaks | null
  /** The nearest and tallest of each moment so far, by its second. */
  pictures: Map<number, Picture | null>
  asked: Set<string>
  /** Wakes who draws it. */
  see: () => unknown
  wake: () => void
}

const filesOf = perProject(() => ({
  /** By address. */
  kept: new Map<string, Kept>(),
  pictures: 0,
  // What is asked for together is read together.
  pictureOrder: new ReadingOrder(16),
  waveformOrder: new ReadingOrder(8),
}))

function keptOf(project: EditorProject, { url }: ClipFile): Kept {
  const { kept: files } = filesOf(project)
  const known = files.get(url)
  if (known) return known
  const [see, set] = createSignal(undefined, { equals: false })
  const kept: Kept = { pictures: new Map(), asked: new Set(), see, wake: () => set(undefined) }
  files.set(url, kept)
  return kept
}

/** The file's waveform; nothing until it is read, and null without sound. */
export function peaksOf(project: EditorProject, file: ClipFile, sight: Sight): Peaks | null | undefined {
  const kept = keptOf(project, file)
  kept.see()
  if (kept.peaks !== undefined || kept.asked.has("peaks")) return kept.peaks
  filesOf(project).waveformOrder.ask(file.url, sight, async () => {
    kept.asked.add("peaks")
    const bytes = await project.main.invoke("media:peaks", project.id, file.src, PEAKS_PER_SECOND).catch(() => null)
    kept.peaks = bytes ? { bytes, loudest: loudestOf(bytes) } : null
    kept.wake()
  })
  return undefined
}

export const peakAmplitude = (peak: number) => (peak / 255) ** 2

function loudestOf(peaks: Uint8Array): number {
  let loudest = 0
  for (const peak of peaks) loudest = Math.max(loudest, peak)
  return peakAmplitude(loudest)
}

/** The picture at a second of a film. One in the same half second does, and so does a taller one. */
export function pictureAt(
  project: EditorProject,
  file: ClipFile,
  time: number,
  height: number,
  sight: Sight,
  spare: Readonly<Spare> = [0, 0],
): HTMLImageElement | undefined {
  const at = Math.max(0, Math.round(time / STEP_S) * STEP_S)
  const steps = spare.map((seconds) => Math.max(0, Math.floor(seconds / STEP_S) * STEP_S)) as Spare
  const known = picture(project, file, { at, height, spare: steps }, sight, (wanted) =>
    project.main.invoke("media:thumb", project.id, file.src, at, wanted.height, wanted.spare),
  )
  if (known) return known
  // Until it is there, one from nearby tells more than a hole.
  const { pictures } = keptOf(project, file)
  for (let away = STEP_S; away <= NEARBY_S; away += STEP_S) {
    const near = pictures.get(at - away) ?? pictures.get(at + away)
    if (near) return near.image
  }
  return undefined
}

export function stillOf(project: EditorProject, file: ClipFile, sight: Sight): HTMLImageElement | undefined {
  return picture(project, file, { at: 0, height: 0, spare: [0, 0] }, sight, async () => file.url)
}

interface Wanted {
  at: number
  height: number
  spare: Spare
}

/** A smaller one is shown until one of that height is there: whoever resizes a track sees its pictures all the time. */
function picture(
  project: EditorProject,
  file: ClipFile,
  { at, height, spare }: Wanted,
  sight: Sight,
  address: (wanted: Wanted) => Promise<string | null>,
): HTMLImageElement | undefined {
  const kept = keptOf(project, file)
  kept.see()
  const shown = () => kept.pictures.get(at)
  const isThere = () => {
    const known = shown()
    return known ? known.image.naturalHeight >= height && isNearer(known.spare, spare) : false
  }
  // Several may show this moment. None of them takes away what another one needs.
  const known = shown()
  const wanted = {
    at,
    height: Math.max(height, known?.image.naturalHeight ?? 0),
    spare: spare.map((seconds, i) => Math.min(seconds, known?.spare[i] ?? seconds)) as Spare,
  }
  const name = `${at} ${wanted.height} ${wanted.spare}`
  if (isThere() || kept.asked.has(name)) return known?.image
  filesOf(project).pictureOrder.ask(`${file.url} ${name}`, sight, async () => {
    if (isThere()) return
    kept.asked.add(name)
    const found = await address(wanted).catch(() => null)
    const image = found ? await load(found) : null
    const before = shown()
    const isTaller = (image?.naturalHeight ?? 0) >= (before?.image.naturalHeight ?? 0)
    if (before && !(image && isTaller && isNearer(wanted.spare, before.spare))) return
    if (!before && ++filesOf(project).pictures > MOST_PICTURES) forgetPictures(project)
    kept.pictures.set(at, image && { image, spare: wanted.spare })
    wakeSoon(kept)
  })
  return known?.image
}

const isNearer = (one: Spare, other: Spare) => one.every((seconds, i) => seconds <= other[i]!)

const WAKE_MS = 50
const waking = new Set<Kept>()

/** Pictures come many at a time, and whoever draws one draws all. */
function wakeSoon(kept: Kept): void {
  if (waking.size === 0) {
    setTimeout(() => {
      const woken = [...waking]
      waking.clear()
      for (const each of woken) each.wake()
    }, WAKE_MS)
  }
  waking.add(kept)
}

async function load(address: string): Promise<HTMLImageElement | null> {
  const image = new Image()
  image.src = address
  return image.decode().then(
    () => image,
    () => null,
  )
}

/** What is on show asks again. */
function forgetPictures(project: EditorProject): void {
  const files = filesOf(project)
  files.pictures = 0
  for (const kept of files.kept.values()) {
    if (kept.pictures.size > 0) wakeSoon(kept)
    kept.pictures.clear()
    kept.asked = new Set(kept.peaks === undefined ? [] : ["peaks"])
  }
}
