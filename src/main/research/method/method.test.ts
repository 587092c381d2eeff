import { expect, test } from "vitest"
import { parseMethod } from "./parse-method"
import { methodTemplate } from "./template"

const ALL = { youtube: true, reddit: true, hn: true, x: true, web: true }
const DEFAULTS = { sources: ALL, subreddits: [], competitors: [], keywords: [], windowDays: 30, topicCount: 10 }

test("the text that research starts with reads as every default", () => {
  const accounts = [
    { platform: "tiktok", url: "https://t.example/@x", handle: "x" },
    { platform: "youtube", url: "https://www.youtube.com/@builder", handle: "builder" },
  ] as const
  const text = methodTemplate("Builder", accounts)
  expect(text).toContain("This workspace's own channel (@builder) is always analysed.")
  expect(parseMethod(text)).toEqual({ ...DEFAULTS, formats: "Shorts and long videos" })
  expect(parseMethod("just some notes\n- [ ] Reddit")).toEqual({ ...DEFAULTS, formats: "" })
})

test.each([
  [
    "## Sources\n- [ ] Reddit\n- [x] YouTube\n- [X] twitter\n* [x] News",
    { sources: { ...ALL, reddit: false, hn: false } },
  ],
  [
    "## Subreddits ##\r\n- r/youtubers: creator questions\n- ClaudeAI\n- r/cursor, r/ChatGPTCoding\n- e.g. r/example\n- two words",
    { subreddits: ["youtubers", "ClaudeAI", "cursor", "ChatGPTCoding"] },
  ],
  [
    "## Competitor channels\n- @build.er (the big one)\n- see https://youtube.com/@other/videos\n- someone without a handle",
    { competitors: ["@build.er", "https://youtube.com/@other/videos"] },
  ],
  ["## Themes\n- [x] sandboxes\n-\n- hooks", { keywords: ["sandboxes", "hooks"] }],
  ["## Time window\nLast 2 weeks", { windowDays: 14 }],
  ["## Window\nthis week", { windowDays: 7 }],
  ["## Time window\n10 years", { windowDays: 365 }],
  ["## Time window\nwhenever", { windowDays: 30 }],
  ["## How many\nGive me 6", { topicCount: 6 }],
  ["## Number of topics\n100", { topicCount: 25 }],
  ["## Format mix\n\n- 7 shorts, 3 long\n- more", { formats: "7 shorts, 3 long" }],
])("%j is understood", (text, read) => {
  expect(parseMethod(text)).toMatchObject(read)
})
