import { counted } from "../../../shared/numbers"
/** How elements are counted where all may be scenes, or keyframes. */
export function countedClips(elements: readonly { tag: string }[]): string {
  const kind = ["scene", "keyframe"].find(
    (kind) => elements[0]?.tag === kind && elements.every(({ tag }) => tag === kind),
  )
  return counted(elements.length, kind ?? "clip")
}
