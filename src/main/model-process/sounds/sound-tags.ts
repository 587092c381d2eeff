import { round } from "../../../shared/numbers"

// What is heard in a recording besides words: speech, music, a dog.

export interface Tag {
  name: string
  prob: number
}

export interface ListenWindow {
  /** Seconds. */
  start: number
  end: number
  tags: Tag[]
}

/** A stretch with one sound above all others. */
export interface Span {
  start: number
  end: number
  /** "unclear" where nothing is sure. */
  sound: string
  confidence: number
  /** What else was heard. */
  also: string[]
}

/** Below it the model guesses. */
const MIN_CONFIDENCE = 0.15
const TOP = 3
const UNCLEAR = "unclear"

export function timeline(windows: readonly ListenWindow[]): Span[] {
  const spans: (Span & { probs: number[] })[] = []
  for (const { start, end, tags } of windows) {
    const [top, ...others] = tags.toSorted((a, b) => b.prob - a.prob).slice(0, TOP)
    const sound = top && top.prob >= MIN_CONFIDENCE ? top.name : UNCLEAR
    const last = spans.at(-1)
    const span = last?.sound === sound ? last : { start, end, sound, confidence: 0, also: [], probs: [] }
    if (span !== last) spans.push(span)
    span.end = end
    span.probs.push(top?.prob ?? 0)
    for (const { name, prob } of others) {
      if (prob >= MIN_CONFIDENCE && !span.also.includes(name)) span.also.push(name)
    }
  }
  return spans.map(({ probs, start, end, ...span }) => ({
    start: round(start, 2),
    end: round(end, 2),
    sound: span.sound,
    confidence: round(probs.reduce((sum, prob) => sum + prob, 0) / probs.length, 2),
    also: span.also,
  }))
}

/** How long each sound is heard, the longest first. */
export function summary(spans: readonly Span[]): { sound: string; seconds: number }[] {
  const totals = new Map<string, number>()
  for (const { sound, start, end } of spans) {
    if (sound !== UNCLEAR) totals.set(sound, (totals.get(sound) ?? 0) + end - start)
  }
  return Array.from(totals, ([sound, seconds]) => ({ sound, seconds: round(seconds, 2) })).sort(
    (a, b) => b.seconds - a.seconds,
  )
}
