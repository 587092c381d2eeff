/*
 * Checks how long items are cut, which of them are written at greater length, and how the whole
 * text is capped.
 */
import { expect, test } from "vitest"
import type { Item } from "../../../shared/chat/transcript"
import { transcriptDigest } from "./digest"

test("a conversation is written out with its end in full", () => {
  const long = Array.from({ length: 41 }, (_, n): Item => ({ id: `${n}`, kind: "user", text: "x".repeat(500) }))
  const [first, second] = transcriptDigest(long).split("\n")
  // Of 41 items only the first falls outside the last 40: "USER: " takes 6 characters, so its line
  // has 6 + 400 and the next one 6 + 500.
  expect([first?.length, second?.length]).toEqual([406, 506])
  const changes: Item = { id: "c", kind: "changes", projectId: "p", files: [], undone: true }
  const file = { path: "index.tsx", status: "added", added: 1, removed: 0 } as const
  expect(transcriptDigest([{ ...changes, files: [file] }])).toBe(
    "CHANGED FILES: index.tsx (the user undid these changes)",
  )
  // Forty lines of 11 + 3999 characters exceed the cap, which leaves 60,000 characters and the
  // ellipsis in front.
  expect(transcriptDigest(Array(40).fill({ id: "a", kind: "assistant", text: "y".repeat(3999) }))).toHaveLength(60_001)
})
