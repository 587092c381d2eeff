const FASTEST = 4

/** The speed that J (-1) or L (1) asks for: each further press in one direction doubles it. 0 is standing still. */
export function shuttleRate(rate: number, direction: 1 | -1): number {
  return rate * direction > 0 ? Math.min(FASTEST, Math.abs(rate) * 2) * direction : direction
}
