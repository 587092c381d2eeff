// What a lift or an extract takes out of the scene, held the way that a copy holds a clip: a paste puts just that back.

import { round } from "../../../../shared/numbers"
import { fileOf } from "../../../../shared/source/address"
import type { ClipboardItem } from "../../elements/clipboard"
import { type Ctx, lengthOf, NEAR, type Range, sourceAt, speedOf, type Timed } from "../clips/timed"
import { isOn } from "../plan/ripple"

/** The part of one clip that lies in a range. */
export interface Piece {
  clip: Timed
  span: Range
  /** Has a copy of the whole element play only that part. */
  trim: { sourceIn?: number; sourceOut?: number }
}

export function rangePieces({ clips }: Ctx, range: Range, lanes: ReadonlySet<string>): Piece[] {
  return clips.flatMap((clip): Piece[] => {
    const span = { start: Math.max(clip.start, range.start), end: Math.min(clip.end, range.end) }
    const isTaken = !clip.locked && !clip.fixed && !clip.follows && clip.source !== undefined && isOn(clip, lanes)
    return isTaken && lengthOf(span) > NEAR ? [{ clip, span, trim: trimTo(clip, span) }] : []
  })
}

function trimTo(clip: Timed, span: Range): Piece["trim"] {
  if (!clip.slips) return {}
  const from = sourceAt(clip, span.start)
  const cutsHead = span.start > clip.start + NEAR
  const cutsTail = span.end < clip.end - NEAR
  return {
    ...(cutsHead && { sourceIn: round(from) }),
    ...(clip.hasSourceOut && (cutsHead || cutsTail) && { sourceOut: round(from + lengthOf(span) * speedOf(clip)) }),
  }
}

/** `jsx` is the source of the whole element. */
export function pieceItem({ clip, span, trim }: Piece, jsx: string): ClipboardItem {
  const lead = clip.lead && { lead: clip.lead / clip.scale }
  return { jsx, tag: clip.tag, file: fileOf(clip.source!), span: [span.start, span.end], ...lead, ends: true, trim }
}
