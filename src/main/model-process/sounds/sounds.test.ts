/*
 * Checks how sounds are put on a timeline and how long recordings are cleaned in windows. The
 * cleaning runs on arrays in memory with simple functions in place of the model, so each output
 * sample can be compared with its source.
 */
import { describe, expect, test } from "vitest"
import { cleanInChunks } from "./clean-raw-file"
import { listenRanges } from "./listen-ranges"
import { summary, timeline } from "./sound-tags"

test("sounds join to stretches, and what is unsure counts for none", () => {
  const window = (start: number, ...tags: [string, number][]) => {
    return { start, end: start + 2, tags: tags.map(([name, prob]) => ({ name, prob })) }
  }
  const spans = timeline([
    window(0, ["Speech", 0.8], ["Music", 0.4]),
    window(2, ["Speech", 0.6]),
    window(4, ["Applause", 0.9]),
    window(6, ["Dog", 0.05]),
  ])
  expect(spans).toEqual([
    { start: 0, end: 4, sound: "Speech", confidence: 0.7, also: ["Music"] },
    { start: 4, end: 6, sound: "Applause", confidence: 0.9, also: [] },
    { start: 6, end: 8, sound: "unclear", confidence: 0.05, also: [] },
  ])
  expect(summary(spans)).toEqual([
    { sound: "Speech", seconds: 4 },
    { sound: "Applause", seconds: 2 },
  ])
  // Two windows of 32,000 samples leave 800, fewer than the 8,000 of half a second, so the second
  // window takes them in. A recording of 800 alone has no window to join and stays as it is.
  expect(listenRanges(64_800, 16_000)).toEqual([
    [0, 32_000],
    [32_000, 64_800],
  ])
  expect(listenRanges(800, 16_000)).toEqual([[0, 800]])
})

describe("a recording that is cleaned in windows", () => {
  // At this rate a window advances by 3,000 samples and overlaps the next by 100.
  const RATE = 100
  const clean = async (total: number, model: (samples: Float32Array) => Float32Array) => {
    const source = Float32Array.from({ length: total }, (_, i) => Math.sin(i))
    const out: number[] = []
    const read = async (start: number, length: number) => source.slice(start, start + length)
    await cleanInChunks(read, total, RATE, model, async (samples) => void out.push(...samples))
    return { out, worst: Math.max(0, ...out.map((sample, i) => Math.abs(sample - source[i]!))) }
  }

  test.each([0, 50, 3000, 3001, 9117])("keeps all %i samples", async (total) => {
    const { out, worst } = await clean(total, (samples) => samples)
    expect(out).toHaveLength(total)
    expect(worst).toBeLessThan(1e-6)
    // A model that gives back 480 samples too few loses only padding, as 4,096 zeros follow each
    // window.
    expect((await clean(total, (samples) => samples.subarray(0, -480))).out).toHaveLength(total)
  })

  test("hides the cold start of the model", async () => {
    const { out } = await clean(6000, (samples) => samples.map((sample, i) => (i < RATE / 2 ? 0 : sample)))
    // Sample 3002 is the third of the second window, where the model gives 0. It weighs 3/100
    // there, so 97% of the sound before it remains. At 3099 the weight is 1 and the second window
    // stands alone.
    expect(Math.abs(out[3002]! - Math.sin(3002))).toBeLessThan(0.05)
    expect(out[3099]).toBeCloseTo(Math.sin(3099), 5)
  })
})
