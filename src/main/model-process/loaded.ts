import { availableParallelism } from "node:os"

/** Models load on their first use and stay: some take seconds. */
export class Loaded<Model> {
  #model: Promise<Model> | undefined
  #key: string | undefined

  /** One is kept: with another key, it gives way. One that fails to load is tried again. */
  get(key: string, load: () => Model | Promise<Model>): Promise<Model> {
    if (key !== this.#key) this.#model = undefined
    this.#key = key
    this.#model ??= Promise.resolve().then(load)
    const model = this.#model
    model.catch(() => {
      if (this.#model === model) this.#model = undefined
    })
    return model
  }
}

/** How all models run: on the processor, and never on all of a large one. */
export const ON_PROCESSOR = { numThreads: Math.min(4, availableParallelism()), provider: "cpu" }
