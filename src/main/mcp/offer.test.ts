/*
 * Checks how readArguments treats the arguments of a call: what fits comes back parsed, and what
 * doesn't is thrown as sentences that tell the agent what to pass instead. The tools are built
 * here with fields of many kinds, so that the refusals take different branches; their run
 * functions are never called.
 */
import { expect, test } from "vitest"
import { z } from "zod"
import { timeField } from "../calls/fields"
import { tool } from "../calls/tool"
import { readArguments } from "./offer"

/**
 * Only id and times have an example. A refusal of times therefore quotes [0,1.5] from it, while
 * span and words get a sample derived from their schema.
 */
const look = tool({
  name: "look",
  title: "Look",
  description: "Shows frames",
  input: {
    id: z.string().trim().min(1).describe("The scene's id, from context."),
    times: z.array(timeField).optional().describe("Seconds."),
    words: z
      .array(z.tuple([z.number().int(), z.number().int()]))
      .optional()
      .describe("Runs of words."),
    size: z.enum(["small", "4K"]).optional().describe("How large."),
    span: z.tuple([timeField, timeField]).optional().describe("From and to."),
    mood: z.enum(["calm", "loud"]).default("calm"),
  },
  example: { id: "main", times: [0, 1.5] },
  run: async () => null,
})

// toThrow with a string looks for a part of the message, so a row may give just one of several
// sentences. With id " " and size "huge", id is trimmed to nothing and fails as well, but the row
// names only the sentence on size.
test.each<[given: unknown, sentence: string]>([
  [undefined, "Pass id: The scene's id, from context."],
  [{ id: "main", time: 3 }, 'There is no field "time" in look; pass only id, times, words, size, span, mood.'],
  [{ id: " ", size: "huge" }, 'size does not fit (invalid option: expected one of "small"|"4K"): How large.'],
  [{ id: "main", times: [0, true] }, "times has another form than it takes. Pass it like [0,1.5]: Seconds."],
  [{ id: "main", times: 3 }, "times has another form than it takes. Pass it like [0,1.5]: Seconds."],
  [{ id: "main", span: "1-2" }, "Pass it like [1.5,3.5]: From and to. Call look"],
  [{ id: "main", mood: "sad" }, 'mood does not fit (invalid option: expected one of "calm"|"loud"). Call look'],
  [{ id: "main", words: [3, 5] }, "Pass it like [[3,5]]: Runs of words."],
])("%j is refused with what to pass instead", (given, sentence) => {
  expect(() => readArguments(look, given)).toThrow(sentence)
  expect(() => readArguments(look, given)).toThrow("Call look again with that mended.")
})

test("what a list of records doesn't know is refused, too", () => {
  const input = { points: z.array(z.strictObject({ x: z.number(), y: z.number().optional() })) }
  const mark = tool({ name: "mark", title: "", description: "", input, run: async () => null })
  // The unknown key sits inside a list item, so the refusal names the field points and lists the
  // record's own keys, not the tool's fields.
  const refused = 'There is no field "z" in points; pass only x, y. Call mark'
  expect(() => readArguments(mark, { points: [{ x: 1, z: 2 }] })).toThrow(refused)
})

test("a choice that is missing is told with what there is, and a tool without fields says so", () => {
  // Each tool gets { x: 1 }: for the first shape x fits and only mood is missing, for the empty
  // one x itself is unknown.
  const ask = (input: z.ZodRawShape) => () =>
    readArguments(tool({ name: "ask", title: "", description: "", input, run: async () => null }), { x: 1 })
  expect(ask({ x: z.number(), mood: z.enum(["calm", "loud"]) })).toThrow("Pass mood, one of calm, loud. Call ask")
  expect(ask({})).toThrow('There is no field "x" in ask; it takes none. Call ask')
})

test("what fits is taken", () => {
  const read = readArguments(look, { id: " main ", times: [0, "45f"] })
  // The id is trimmed, "45f" stays a string, and mood is filled in from its default.
  expect(read).toEqual({ id: "main", times: [0, "45f"], mood: "calm" })
})
