// An effect on its way from the Effects panel to a clip.

import { type EffectEntry, entryById } from "./effects/catalog"

const EFFECT_TYPE = "application/x-pelmor-effect"

/** What a drag carries can't be read before it is let go, and a refused one is never dropped. */
let carried: { entry: EffectEntry; refusal?: string } | undefined

export function dragEffect(data: DataTransfer, entry: EffectEntry): void {
  carried = { entry }
  data.setData(EFFECT_TYPE, entry.id)
  data.effectAllowed = "copy"
}

export const carriedEffect = (): EffectEntry | undefined => carried?.entry

/** Says why it can't be let go where it is now. */
export function refuseEffect(refusal: string | undefined): void {
  if (carried) carried.refusal = refusal
}

/** Ends the drag, wherever it ended; gives why it came to nothing. */
export function endEffectDrag(): string | undefined {
  const refusal = carried?.refusal
  carried = undefined
  return refusal
}

export function droppedEffect({ dataTransfer }: DragEvent): EffectEntry | undefined {
  return entryById(dataTransfer?.getData(EFFECT_TYPE) ?? "")
}
