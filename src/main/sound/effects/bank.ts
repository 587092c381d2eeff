import { Failure } from "../../../shared/failure"
import { CATALOG } from "./catalog/catalog"
import type { SoundEntry } from "./catalog/entry"
import { gainOf, peakOf, type Stereo } from "./dsp"
import { audit, measure, type SoundMeasurement } from "./measure"
import { Params } from "./params"
import { RECIPES } from "./recipes/recipes"
import { Rng } from "./rng"

const BY_ID = new Map(CATALOG.map((entry) => [entry.id, entry]))

/** How loud the peak of a sound is, in dBFS. */
export const DEFAULT_PEAK_DB = -1

export interface RenderedSound {
  id: string
  audio: Stereo
  measurement: SoundMeasurement
  /** What would sound broken, in sentences. */
  audit: string[]
  seed: number
}

export const getSound = (id: string): SoundEntry | undefined => BY_ID.get(id)

/** The sounds of a kind whose id, notes, kinds or category hold a text. */
export function listSounds({ kind, query = "" }: { kind?: string; query?: string } = {}): SoundEntry[] {
  const wanted = query.trim().toLowerCase()
  return CATALOG.filter(
    ({ id, notes, kinds, category }) =>
      (!kind || kinds.some((own) => own === kind || own.split(".")[0] === kind)) &&
      [id.toLowerCase(), notes.toLowerCase(), ...kinds, category.toLowerCase()].some((text) => text.includes(wanted)),
  )
}

/** Makes a sound. The same id, seed and level give the same samples each time; another seed gives another take. */
export function renderSound(id: string, options: { seed?: number; peakDb?: number } = {}): RenderedSound {
  const entry = getSound(id)
  if (!entry) throw new Failure("not-found", `No built-in sound "${id}".`)
  const { seed = entry.seed, peakDb = DEFAULT_PEAK_DB } = options
  const made = RECIPES[entry.recipe](new Params(entry.params), new Rng(seed))
  const peak = peakOf(...made)
  const gain = peak > 1e-9 ? gainOf(peakDb) / peak : 1
  const [left, right] = made
  const audio: Stereo = [left.map((sample) => sample * gain), right.map((sample) => sample * gain)]
  return { id, audio, measurement: measure(audio), audit: audit(audio), seed }
}
