import { findMentions, type MentionKind } from "../../../shared/text/mentions"

/** A stretch of a text: plain, a mention, or the place at which one is being typed. */
export type Piece = { text: string; kind?: MentionKind; isBroken?: boolean } | { marker: true }

/** A text in pieces that join back to it. `typedAt` is where the sign of the mention stands that is being typed. */
export function piecesOf(text: string, isBroken: (raw: string) => boolean, typedAt?: number): Piece[] {
  const pieces: Piece[] = []
  let at = 0

  function plain(end: number): void {
    if (typedAt !== undefined && typedAt >= at && typedAt <= end && !pieces.some((piece) => "marker" in piece)) {
      if (typedAt > at) pieces.push({ text: text.slice(at, typedAt) })
      pieces.push({ marker: true })
      at = typedAt
    }
    if (end > at) pieces.push({ text: text.slice(at, end) })
    at = end
  }

  for (const { kind, raw, start, end } of findMentions(text)) {
    if (start < at) continue
    plain(start)
    pieces.push({ text: raw, kind, isBroken: isBroken(raw) })
    at = end
  }
  plain(text.length)
  return pieces
}
