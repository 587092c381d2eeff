/*
 * Compares the backticked lowercase words of the guide with the tool names in the catalog.
 */
import { expect, test } from "vitest"
import { TOOLS } from "../../mcp/catalog"
import { agentsGuide } from "./agents-guide"

test("agents are told of no tool that isn't there", () => {
  const words = Array.from(
    agentsGuide("Film", "/films/film", "/app/docs").matchAll(/`([a-z]+(_[a-z]+)*)`/g),
    ([, word]) => word,
  )
  const tools = new Set(TOOLS.map(({ name }) => name))
  // A pattern that matched nothing would leave the list below empty and let it pass.
  expect(words).toContain("user_edits")
  expect(words.filter((word) => !tools.has(word!) && word !== "pelmor")).toEqual([])
})
