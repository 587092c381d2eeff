/** What makes one sound of a recipe: numbers and lists of numbers by their names. */
export type RecipeParams = Readonly<Record<string, number | readonly number[]>>

/** Reads parameters where a recipe needs them. What is missing, or of the other kind, has the recipe's own value. */
export class Params {
  readonly #values: RecipeParams

  constructor(values: RecipeParams) {
    this.#values = values
  }

  n(key: string, fallback: number): number {
    const value = this.#values[key]
    return typeof value === "number" ? value : fallback
  }

  list(key: string, fallback: readonly number[]): readonly number[] {
    const value = this.#values[key]
    return Array.isArray(value) ? value : fallback
  }
}
