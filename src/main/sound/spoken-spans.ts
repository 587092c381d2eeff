import pLimit from "p-limit"
import type { AudioClip } from "../../shared/export/plan"
import { groupBy } from "../../shared/group-by"
import { merged, type Span } from "./ducking"

/** Hears where somebody speaks in a stretch of a file. All times are seconds of the file. */
export interface SpeechFinder {
  findSpeech(path: string, span: Span & { signal?: AbortSignal }): Promise<Span[]>
}

/** What lies closer together in a file is heard at once. */
const NEAR_S = 30
/** No model is given more at once. */
const LONGEST_S = 50 * 60

/** When somebody speaks in each part of a scene's sound, in seconds of the scene. Each stretch of a file is heard once. */
export async function spokenSpans(
  parts: readonly AudioClip[],
  finder: SpeechFinder,
  signal: AbortSignal,
): Promise<Span[][]> {
  const oneByOne = pLimit(4)
  const speech = new Map<string, Promise<Span[][]>>()
  for (const [path, own] of groupBy(parts, ({ path }) => path)) {
    const stretches = merged(own.map(playedSpan), NEAR_S).flatMap(pieces)
    speech.set(
      path,
      Promise.all(stretches.map((stretch) => oneByOne(() => finder.findSpeech(path, { ...stretch, signal })))),
    )
  }
  return Promise.all(
    parts.map(async (part) => {
      const played = playedSpan(part)
      const inScene = (time: number) => part.at + (time - part.sourceStart) / part.rate
      return (await speech.get(part.path)!)
        .flat()
        .map(({ start, end }) => ({ start: Math.max(start, played.start), end: Math.min(end, played.end) }))
        .filter(({ start, end }) => end > start)
        .map(({ start, end }) => ({ start: inScene(start), end: inScene(end) }))
    }),
  )
}

/** The stretch of its file that a part plays. */
const playedSpan = ({ sourceStart, duration, rate }: AudioClip): Span => ({
  start: sourceStart,
  end: sourceStart + duration * rate,
})

function pieces({ start, end }: Span): Span[] {
  const count = Math.ceil((end - start) / LONGEST_S)
  const length = (end - start) / count
  return Array.from({ length: count }, (_, i) => ({ start: start + i * length, end: start + (i + 1) * length }))
}
