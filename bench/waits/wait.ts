/** What people wait for, beside what it is held against: both as one run measured them. */
export interface Wait {
  what: string
  /** "0.85 s, the browser alone" */
  reference: string
  /** "1.6 s, 1.9 times" */
  measured: string
  /** "2 times" */
  asked: string
}

/** Milliseconds beside those that they are held against. */
export function besides(what: string, reference: number, measured: number, asked: string): Wait {
  const ms = (value: number) => `${value.toFixed(0)} ms`
  return {
    what,
    reference: ms(reference),
    measured: `${ms(measured)}, ${(measured / reference).toFixed(2)} times`,
    asked,
  }
}
