import { expect, test, vi } from "vitest"

// What draws needs a real page; the table only asks which project is open.
vi.mock("../project/open-project", () => ({ route: () => ({ name: "projects" }), project: () => null }))
vi.stubGlobal("pelmor", { invoke: async () => ({ projects: [] }), on: () => () => {} })

const { COMMANDS } = await import("./commands")
const { KEYMAP } = await import("./keymap")
const { isEnabled, offerCommands, run } = await import("../commands/command")
const { keysOf, offerBindings } = await import("../commands/keys/bindings")
const { shortcutSections } = await import("../commands/shortcuts/sections")
offerCommands(COMMANDS)
offerBindings(KEYMAP)

test("every command is reached by a menu, a key or a button, and none fails without a project", () => {
  const lost = COMMANDS.filter(({ id, menu, icon }) => !menu && !keysOf(id) && !icon).map(({ id }) => id)
  expect(lost).toEqual([])
  for (const command of COMMANDS) if (!isEnabled(command)) expect(() => run(command.id)).not.toThrow()
})

test("no two rows of the menus show the same key, and every key is listed once under its command", () => {
  const shown = COMMANDS.flatMap(({ id, menu }) => (menu ? (keysOf(id) ?? []) : []))
  expect(shown.filter((keys, i) => shown.indexOf(keys) !== i)).toEqual([])
  const rows = shortcutSections(false).flatMap(({ title, rows }) => rows.map((row) => `${title}: ${row.title}`))
  expect(rows.filter((row, i) => rows.indexOf(row) !== i)).toEqual([])
})
