/*
 * Checks when `Builds` builds, what it reuses and what it announces, against a fake compiler whose
 * output is simply the text of `source`. The fakes log each step in `bundled`, `started` and
 * `announced`, so a test changes `source`, tells `builds` of it or asks for a compile, and then
 * compares the logs. All of this state is made anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { Builds } from "./builds"

const sleep = (ms: number) => new Promise((passed) => setTimeout(passed, ms))

/** A build of whatever the source is when it starts. */
let source: string
let started: string[]
let bundled: string[]
let announced: string[]
let missed: boolean
let builds: Builds

beforeEach(() => {
  // On a busy machine this clock is late as a whole, so what happens within a moment still does.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  source = "a"
  started = []
  bundled = []
  announced = []
  missed = false
  const codeOf = (result: { code?: string }) => result.code!
  builds = new Builds({
    async bundle() {
      bundled.push(source)
      return { code: source } as never
    },
    async build(bundle) {
      // A build that is handed a bundle takes its code from there, even if `source` has moved on
      // since.
      const code = bundle ? (await bundle).code! : source
      started.push(code)
      // The code is taken before this wait, so a change within these 30 ms is not in the running
      // build.
      await sleep(30)
      return { ok: code !== "broken", code } as never
    },
    // Tests set `missed` to stand for a change on disk that no `schedule` or `markStale` has told
    // of.
    async catchUp() {
      return missed
    },
    announce: (result) => announced.push(codeOf(result)),
    failed: (error) => expect.unreachable(error.message),
  })
})

afterEach(() => {
  vi.useRealTimers()
})

const compile = async (force?: boolean) => (await builds.compile(force)).code

test("what has not changed is not built again, and a burst of changes makes one build", async () => {
  expect([await compile(), await compile()]).toEqual(["a", "a"])
  for (const next of "bcd") {
    source = next
    builds.schedule()
    // Shorter than the wait for further changes, so "b" and "c" are each overtaken before they are
    // built.
    await sleep(20)
  }
  await vi.waitFor(() => expect(announced).toEqual(["d"]))
  expect(started).toEqual(["a", "d"])
})

test("what the app has written itself is built at once, all its files in one", async () => {
  await compile()
  source = "b"
  builds.schedule(true)
  builds.schedule(true)
  await sleep(10)
  expect([started, bundled]).toEqual([["a", "b"], ["b"]])
  await vi.waitFor(() => expect(announced).toEqual(["b"]))
  expect(started).toEqual(["a", "b"])
})

test("whoever asks while a change waits gets it at once, and nobody builds it twice", async () => {
  await compile()
  source = "b"
  builds.schedule()
  expect(await compile()).toBe("b")
  // Long enough for the scheduled build to show up in `started` if the compile had not already
  // taken its place.
  await sleep(150)
  expect([started, announced]).toEqual([["a", "b"], ["b"]])
})

test("a change is bundled while it is seen whether more follow, and anew if they do", async () => {
  await compile()
  const change = (next: string, tell: () => void) => {
    source = next
    tell()
  }
  change("b", () => builds.schedule())
  expect(bundled).toEqual(["b"])
  // No event has told of it yet: the next one will.
  source = "c"
  await vi.waitFor(() => expect(announced).toEqual(["b"]))

  change("d", () => builds.schedule())
  change("e", () => builds.schedule())
  await vi.waitFor(() => expect(announced).toEqual(["b", "e"]))
  change("f", () => builds.schedule())
  change("g", () => builds.markStale())
  await vi.waitFor(() => expect(announced).toEqual(["b", "e", "g"]))
  // "e" and "g" were announced but are missing here: each came while an earlier bundle was
  // waiting, which was dropped, and the build then read the source itself.
  expect(bundled).toEqual(["b", "d", "f"])
})

test("one build waits behind a running one, for all who need it", async () => {
  const first = compile()
  source = "b"
  // The second caller joins the running build and gets "a" although the source is "b" by now; the
  // two forced ones share the build after it.
  expect(await Promise.all([first, compile(), compile(true), compile(true)])).toEqual(["a", "a", "b", "b"])
  expect(started).toEqual(["a", "b"])
})

test("whoever made a change learns which build is the first to have it", async () => {
  const { number } = await builds.compile()
  expect(await builds.current()).toBe(number)
  builds.schedule()
  expect(await builds.current()).toBe(number + 1)
  // It was read when it was told of, and is read no second time.
  expect([bundled.length, announced.length]).toEqual([1, 1])
  const running = builds.compile(true)
  builds.schedule()
  // The forced build has number + 2 and began before the change, so the first to have that change
  // is number + 3.
  expect([await builds.current(), (await running).number]).toEqual([number + 3, number + 2])
})

test("a running build is no answer where a file was still being saved when it began", async () => {
  const first = compile()
  source = "b"
  missed = true
  expect([await compile(), await first]).toEqual(["b", "a"])
})

test("a change that the editor shows already is built for the next one who asks, and announced to none", async () => {
  await compile()
  source = "b"
  builds.markStale()
  await sleep(120)
  expect([await compile(), await compile(), announced]).toEqual(["b", "b", []])
})

test("a failed build is the answer until something changes; the last good one is kept", async () => {
  await compile()
  source = "broken"
  await compile(true)
  expect([await compile(), builds.compiled?.code, started.length]).toEqual(["broken", "a", 2])
  missed = true
  source = "b"
  // Only "b" is announced: the plain first compile and the forced one answered just their callers.
  expect([await compile(), announced]).toEqual(["b", ["b"]])
  expect(builds.failed).toBeUndefined()
})
