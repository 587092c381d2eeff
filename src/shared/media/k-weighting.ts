// The filter that weighs sound as ears do, before its loudness is taken. These are the analogue filters behind the
// standard's table for 48 kHz, so they hold at any rate.

/** A filter of the second order; its leading coefficient below the line is 1. */
export interface Biquad {
  b0: number
  b1: number
  b2: number
  a1: number
  a2: number
}

const SHELF = { frequency: 1681.974450955533, q: 0.7071752369554196, gainDb: 3.999843853973347 }
const SHELF_SLOPE = 0.4996667741545416
const HIGH_PASS = { frequency: 38.13547087602444, q: 0.5003270373238773 }

/** A high shelf, then a high-pass. */
export function kWeighting(rate: number): [shelf: Biquad, highPass: Biquad] {
  const { k, a0, ...shelfPoles } = poles(SHELF.frequency, SHELF.q, rate)
  const high = 10 ** (SHELF.gainDb / 20)
  const band = (high ** SHELF_SLOPE * k) / SHELF.q
  const { a1, a2 } = poles(HIGH_PASS.frequency, HIGH_PASS.q, rate)
  return [
    {
      b0: (high + band + k * k) / a0,
      b1: (2 * (k * k - high)) / a0,
      b2: (high - band + k * k) / a0,
      ...shelfPoles,
    },
    { b0: 1, b1: -2, b2: 1, a1, a2 },
  ]
}

function poles(frequency: number, q: number, rate: number) {
  const k = Math.tan((Math.PI * frequency) / rate)
  const a0 = 1 + k / q + k * k
  return { k, a0, a1: (2 * (k * k - 1)) / a0, a2: (1 - k / q + k * k) / a0 }
}
