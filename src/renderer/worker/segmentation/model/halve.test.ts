/*
 * Checks `halvedLogits` by a round trip: `doubled` enlarges a known grid bilinearly, and solving
 * must give that grid back.
 */
import { expect, test } from "vitest"
import { halvedLogits } from "./halve"

test("halving undoes an enlargement exactly", () => {
  // A sine gives uneven neighbours that are the same in every run.
  const grid = Float32Array.from({ length: 64 }, (_, i) => Math.sin(i * 12.9) * 10)
  const half = halvedLogits(doubled(grid, 8), 8)
  for (const [i, value] of grid.entries()) expect(half[i]).toBeCloseTo(value, 3)
  // With a single cell both edges meet: each pair sums to 6, and the pivot 1.5 + 0.25 + 0.25 = 2
  // gives 3.
  expect([...halvedLogits(new Float32Array(4).fill(3), 1)]).toEqual([3])
})

/** Between cells the logits change evenly; beyond the outermost they stay. */
function doubled(logits: Float32Array, n: number): Float32Array {
  const places = Array.from({ length: 2 * n }, (_, i) => {
    // Places 0, 1 and 2 fall at -0.25, 0.25 and 0.75 of the small grid; the first is held at 0.
    const at = Math.max(0, (i + 0.5) / 2 - 0.5)
    const low = Math.floor(at)
    return { low, high: Math.min(low + 1, n - 1), weight: at - low }
  })
  const cells = places.flatMap(({ low: top, high: bottom, weight: down }) =>
    places.map(({ low, high, weight }) => {
      const along = (row: number) => logits[row * n + low]! * (1 - weight) + logits[row * n + high]! * weight
      return along(top) * (1 - down) + along(bottom) * down
    }),
  )
  return Float32Array.from(cells)
}
