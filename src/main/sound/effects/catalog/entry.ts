import type { RecipeParams } from "../params"
import type { RECIPES } from "../recipes/recipes"

export interface SoundEntry {
  /** `<category>/<member>`. */
  id: string
  category: string
  member: string
  recipe: keyof typeof RECIPES
  params: RecipeParams
  seed: number
  /** The cues that it answers to, the main one first. */
  kinds: readonly string[]
  /** What it is and where it belongs. */
  notes: string
}

/** A sound without parameters is what its recipe makes by itself. */
export function entry(
  id: string,
  recipe: SoundEntry["recipe"],
  params: RecipeParams,
  seed: number,
  kinds: readonly string[],
  notes: string,
): SoundEntry {
  const [category = "", member = ""] = id.split("/")
  return { id, category, member, recipe, params, seed, kinds, notes }
}
