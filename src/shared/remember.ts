interface Options {
  /** The ones that were asked for longest ago go first. */
  most?: number
  /** Whether a failure tells of the inputs, and not of the moment: only such a one is remembered. */
  isVerdict?: (error: unknown) => boolean
}

/**
 * Makes something once for each inputs. `make` is given what it is known by and nothing else, so that nothing it goes by
 * can change without a new answer: a file comes with its version, a text as it is.
 */
export function remember<Inputs extends object, Made>(
  make: (inputs: Inputs) => Promise<Made>,
  { most = 1000, isVerdict = () => false }: Options = {},
): (inputs: Inputs) => Promise<Made> {
  const known = new Map<string, Promise<Made>>()
  return (inputs) => {
    const key = keyOf(inputs)
    const made = known.get(key) ?? make(inputs)
    known.delete(key)
    known.set(key, made)
    if (known.size > most) known.delete(known.keys().next().value!)
    made.catch((error) => {
      if (known.get(key) === made && !isVerdict(error)) known.delete(key)
    })
    return made
  }
}

/** The same text for the same inputs, in whatever order they name their parts. */
export function keyOf(inputs: unknown): string {
  return JSON.stringify(inputs, (_name, value) =>
    value && typeof value === "object" && !Array.isArray(value)
      ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
      : value,
  )
}
