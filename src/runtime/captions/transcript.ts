// A transcript: what was said and when, word by word. Captions show it, and clips are cut by it.

/** Times are seconds on the clock of the element that shows the transcript. */
export type Word = { text: string; start: number; end: number }

export type Segment = {
  text: string
  words: Word[]
  /** The time in which a retimed line is shown; its words are spread over it. */
  display?: { start: number; end: number }
}

export type Transcript = { segments: Segment[] }

/** When the transcript stops: its latest word or displayed line, 0 without any. */
export function transcriptEnd({ segments }: Transcript): number {
  let end = 0
  for (const { words, display } of segments) {
    for (const word of words) end = Math.max(end, word.end)
    if (display) end = Math.max(end, display.end)
  }
  return end
}
