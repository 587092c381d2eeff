/*
 * Checks the edges of the age groups, one millisecond to either side, and the word search over
 * title, agent and research mark.
 */
import { expect, test } from "vitest"
import { ageGroup, isFound } from "./age-group"

test.each([
  [0, "Today"],
  [-1, "Yesterday"],
  [-86_400_000, "Yesterday"],
  [-86_400_001, "This week"],
  [-6 * 86_400_000, "This week"],
  [-6 * 86_400_000 - 1, "Older"],
])("%i ms from midnight is %s", (ms, group) => {
  // Months count from 0, so this is 10 June, 15:00 local time.
  const now = new Date(2026, 5, 10, 15)
  expect(ageGroup(new Date(2026, 5, 10).getTime() + ms, now.getTime())).toBe(group)
})

test.each([
  ["", true],
  ["res", true],
  [" claude  RESEARCH ", true],
  ["codex", false],
  ["topics claude", true],
])("%j finds it: %s", (search, found) => {
  expect(isFound(search, { title: "Topics", agent: "Claude Code", isResearch: true })).toBe(found)
})
