/** Makes something when it is first asked for, and once: a window that opens waits for nothing that it may never need. */
export function onFirstUse<Made>(make: () => Made): () => Made {
  let made: { value: Made } | undefined
  return () => {
    made ??= { value: make() }
    return made.value
  }
}
