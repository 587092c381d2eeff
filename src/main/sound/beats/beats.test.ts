/*
 * Turns known beat times into sound and checks how close `analyzeBeats` comes to them. Times from
 * `beatsAt` become hits through `click` or `band`, `play` renders the hits to samples, and
 * `missed` measures in seconds how far the answer lies from the times that went in. The test with
 * two songs first cuts the sound with `piecesOf` and afterwards puts the results on one clock with
 * `joined`. The tests share no state, so their order is free.
 */
import { expect, test } from "vitest"
import { analyzeBeats, BEAT_RATE } from "./analyze-beats"
import { joined, piecesOf } from "./pieces"
import { band, beatsAt, type Hit, play } from "./test-music"

/** How far each beat lies from the nearest one that was played, on average and at worst. */
function missed(found: readonly number[], played: readonly number[]): { mean: number; worst: number } {
  // Measured from the found beats to the played ones: at 120 BPM an extra beat halfway between two
  // played ones counts as 0.25 s off, but a played beat that nothing was found for adds nothing.
  const off = found.map((time) => Math.min(...played.map((beat) => Math.abs(beat - time))))
  return { mean: off.reduce((sum, by) => sum + by, 0) / off.length, worst: Math.max(...off) }
}

const click = (time: number, level = 0.3, hz = 1000): Hit => ({ time, hz, level, decay: 0.01 })

test.each([50, 72, 120, 133.33, 174, 220])(
  "clicks at %f BPM are found to a few milliseconds, with their bars",
  async (bpm) => {
    const played = beatsAt(bpm, 0.5, 24)
    const found = await analyzeBeats(
      play(
        24,
        played.map((time, k) => click(time, k % 4 === 0 ? 0.6 : 0.3)),
      ),
    )
    // The tolerance grows with the tempo: 0.029 BPM at 120, 0.049 at 220.
    expect(Math.abs(found.tempo! - bpm)).toBeLessThan(bpm * 0.0002 + 0.005)
    expect(found).toMatchObject({ steady: true, meter: 4 })
    expect(found.confidence).toBeGreaterThanOrEqual(0.7)
    expect(missed(found.beats, played)).toSatisfy(({ mean, worst }) => mean < 0.002 && worst < 0.004)
    const bars = played.filter((_, k) => k % 4 === 0)
    // A bar that starts on the wrong beat is off by a whole beat, 0.27 s even at 220 BPM, so this
    // bound checks the phase as well as the timing.
    expect(missed(found.downbeats, bars).worst).toBeLessThan(0.004)
  },
)

test("three beats make a bar where the music says so, a pickup moves it, and clicks that are all alike have none", async () => {
  const played = beatsAt(100, 0.5, 24)
  // The level stays the same and only the pitch marks a bar: 2500 Hz lies above `TREBLE_HZ` and
  // 1000 Hz below it, so loudness alone needn't give the bars away.
  const marked = (isFirst: (k: number) => boolean) =>
    analyzeBeats(
      play(
        24,
        played.map((time, k) => click(time, 0.3, isFirst(k) ? 2500 : 1000)),
      ),
    )
  const waltz = await marked((k) => k % 3 === 0)
  expect(waltz.meter).toBe(3)
  expect(waltz.downbeats[0]).toBeCloseTo(0.5, 2)
  // The first marked beat is the third, two beats of 0.6 s after the start at 0.5.
  expect((await marked((k) => k % 4 === 2)).downbeats[0]).toBeCloseTo(0.5 + 1.2, 2)
  expect(await marked(() => false)).toMatchObject({ meter: null, downbeats: [], downbeatConfidence: 0 })
})

// The slow end is the hard one: `periodPrior` gives 120 BPM a weight of 1 and 60 BPM only about
// 0.66, so the onsets themselves must speak against doubling.
test.each([60, 95, 124, 170])(
  "a band at %i BPM is not taken for one twice as fast, and its bars begin with the chords",
  async (bpm) => {
    const played = beatsAt(bpm, 0.3, 40)
    const found = await analyzeBeats(play(40, band(played)))
    // A precision of 0.9 allows 10 ** -0.9 / 2, about 0.06 BPM.
    expect(found.tempo).toBeCloseTo(bpm, 0.9)
    expect(missed(found.beats, played)).toSatisfy(({ mean, worst }) => mean < 0.009 && worst < 0.012)
    expect(found.meter).toBe(4)
    expect(
      missed(
        found.downbeats,
        played.filter((_, k) => k % 4 === 0),
      ).worst,
    ).toBeLessThan(0.012)
  },
)

test("beats stay within a frame through swing, a quiet bridge and a change of tempo", async () => {
  const swung = beatsAt(104, 0.4, 50)
  const hits = band(swung, { swing: 1 / 6 }).map((hit) =>
    hit.time > 20 && hit.time < 30 ? { ...hit, level: hit.level / 8 } : hit,
  )
  expect(missed((await analyzeBeats(play(50, hits))).beats, swung).worst).toBeLessThan(1 / 30)

  // 20.2 is where the next beat at 100 BPM would fall (0.4 + 33 * 0.6), so the tempo changes
  // without a gap or a stumble.
  const changing = [...beatsAt(100, 0.4, 20), ...beatsAt(130, 20.2, 40)]
  const found = await analyzeBeats(
    play(
      40,
      changing.map((time) => click(time)),
    ),
  )
  expect(found.steady).toBe(false)
  // The strict mean with a loose worst case leaves room for a few beats near the change to stray.
  expect(missed(found.beats, changing)).toSatisfy(({ mean, worst }) => mean < 0.003 && worst < 1 / 30)
  expect(found.tempoRange![0]).toBeCloseTo(100, -0.5)
  expect(found.tempoRange![1]).toBeCloseTo(130, -0.5)
})

test("music that begins on a beat has it at 0, and one that waits for a beat has none there", async () => {
  const first = async (from: number) => (await analyzeBeats(play(20, band(beatsAt(120, from, 20))))).beats[0]
  // The first must be exactly 0, the second within 0.05 s of 0.5.
  expect([await first(0), await first(0.5)]).toEqual([0, expect.closeTo(0.5, 1)])
})

test("two songs with silence between them are two pieces, and a pause in one is none", async () => {
  const songs = (silence: number) => play(60, [...band(beatsAt(100, 0, 25)), ...band(beatsAt(130, 25 + silence, 59))])
  // Two seconds are less than `SILENCE_SECONDS`, so the piece goes on; the ten below end it.
  expect(piecesOf(songs(2), BEAT_RATE, 4)).toHaveLength(1)
  const sound = songs(10)
  const pieces = piecesOf(sound, BEAT_RATE, 4)
  // Each piece is analyzed on a clock that begins at its own start. `joined` needs `start` to
  // shift the beats back and `end` to tell which piece is longest.
  const found = await Promise.all(
    pieces.map(async (piece) => ({
      ...piece,
      beats: await analyzeBeats(sound.subarray(piece.start * BEAT_RATE, piece.end * BEAT_RATE)),
    })),
  )
  const { beats, tempoRange, steady } = joined(found)
  expect(missed(beats, [...beatsAt(100, 0, 25), ...beatsAt(130, 35, 59)]).worst).toBeLessThan(0.02)
  expect(tempoRange).toEqual([expect.closeTo(100, 0), expect.closeTo(130, 0)])
  // Two tempos make the whole unsteady, even if each song is steady by itself.
  expect(steady).toBe(false)
})

test("what has no beat says so", async () => {
  expect(await analyzeBeats(new Float32Array(8 * BEAT_RATE))).toMatchObject({ tempo: null, beats: [], confidence: 0 })
  const noise = await analyzeBeats(play(20, [], { noise: 0.3 }))
  const chord = await analyzeBeats(
    play(
      20,
      [220, 277, 330].map((hz) => ({ time: 0, hz, level: 0.2, decay: 60 })),
    ),
  )
  // Unlike silence, noise and a held chord may still yield beats, as long as the confidence stays
  // low.
  expect([noise, chord].every(({ confidence }) => confidence < 0.4)).toBe(true)
})

test("other work goes on meanwhile, and it can be canceled", async () => {
  const music = play(60, band(beatsAt(110, 0.3, 60)))
  let [turns, longestMs, lastMs] = [0, 0, performance.now()]
  // The timer can fire only when the analysis lets go of the thread, so `turns` counts how often
  // it did.
  const timer = setInterval(() => {
    const now = performance.now()
    longestMs = Math.max(longestMs, now - lastMs)
    lastMs = now
    turns++
  }, 1)
  await analyzeBeats(music)
  clearInterval(timer)
  expect(turns).toBeGreaterThan(5)
  await expect(analyzeBeats(music, {}, AbortSignal.abort())).rejects.toMatchObject({
    code: "canceled",
  })
})
