import { round } from "../../../shared/numbers"
import type { Region, Segment, TimedWord } from "./timed-words"

/** Somebody's turn to speak; the model numbers its speakers as it likes. */
export interface Turn extends Region {
  speaker: number
}

export interface SpeakerSummary {
  id: string
  /** How long the speaker's words are, together. */
  seconds: number
  words: number
}

/** A shorter piece of speech is too short to read. */
const MIN_PIECE_US = 300_000

/** A, B, C … by who is heard first; then S27 and on. */
export const speakerLabel = (index: number) => (index < 26 ? String.fromCharCode(65 + index) : `S${index + 1}`)

/** Cuts stretches of speech where somebody else begins. */
export function splitAtTurns(regions: readonly Region[], turns: readonly Turn[]): Region[] {
  const starts = turns.map(({ startUs }) => startUs).sort((a, b) => a - b)
  return regions.flatMap(({ startUs, endUs }) => {
    const cuts = [startUs]
    for (const start of starts) {
      if (start - cuts.at(-1)! >= MIN_PIECE_US && endUs - start >= MIN_PIECE_US) cuts.push(start)
    }
    return cuts.map((from, i) => ({ startUs: from, endUs: cuts[i + 1] ?? endUs }))
  })
}

/** Names the speaker of each word: whose turn covers most of it, or is nearest. */
export function labelWords(words: readonly TimedWord[], turns: readonly Turn[]): TimedWord[] {
  const labels = new Map<number, string>()
  return words.map((word) => {
    const overlap = (turn: Turn) => Math.min(turn.endUs, word.endUs) - Math.max(turn.startUs, word.startUs)
    const turn = turns.reduce<Turn | undefined>(
      (best, turn) => (best && overlap(best) >= overlap(turn) ? best : turn),
      undefined,
    )
    const speaker = turn?.speaker ?? 0
    const label = labels.get(speaker) ?? speakerLabel(labels.size)
    labels.set(speaker, label)
    return { ...word, speaker: label }
  })
}

export function speakerSummary(segments: readonly Segment[]): SpeakerSummary[] {
  const summary = new Map<string, SpeakerSummary>()
  for (const { speaker, start, end } of segments.flatMap(({ words }) => words)) {
    if (!speaker) continue
    const { seconds, words } = summary.get(speaker) ?? { seconds: 0, words: 0 }
    summary.set(speaker, { id: speaker, seconds: seconds + end - start, words: words + 1 })
  }
  return Array.from(summary.values(), (entry) => ({ ...entry, seconds: round(entry.seconds, 2) }))
}
