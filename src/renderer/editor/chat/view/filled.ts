/** A list that holds something. */
export const filled = <Value>(list: readonly Value[] = []): readonly Value[] | undefined =>
  list.length > 0 ? list : undefined
