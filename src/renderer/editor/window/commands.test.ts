import { expect, test, vi } from "vitest"

// What draws needs a real page; the table only asks which project is open.
vi.mock("../project/open-project", () => ({ route: () => ({ name: "projects" }), project: () => null }))
vi.stubGlobal("pelmor", { invoke: async () => ({ projects: [] }), on: () => () => {} })

const { ROOMS } = await import("./rooms")
const { allCommands, isEnabled, run } = await import("../commands/command")
const { offerRooms } = await import("../commands/room")
const { MENUS, menuEntries } = await import("../commands/menus")
const { keysOf } = await import("../commands/keys/bindings")
const { shortcutSections } = await import("../commands/shortcuts/sections")
offerRooms(ROOMS)
const COMMANDS = allCommands()

/** Panels offer these: as rows of Effects, switches of Color, and the bin of Project. */
const IN_PANELS = /^(effects\.add|color\.section|assets\.remove)\b/

test("every command is reached by a menu, a key or a panel, and none fails without a project", () => {
  const lost = COMMANDS.filter(({ id, menu }) => !menu && !keysOf(id) && !IN_PANELS.test(id)).map(({ id }) => id)
  expect(lost).toEqual([])
  for (const command of COMMANDS) if (!isEnabled(command)) expect(() => run(command.id)).not.toThrow()
})

test("no two rows of the menus show the same key, and every key is listed once under its command", () => {
  const shown = COMMANDS.flatMap(({ id, menu }) => (menu ? (keysOf(id) ?? []) : []))
  expect(shown.filter((keys, i) => shown.indexOf(keys) !== i)).toEqual([])
  const rows = shortcutSections(false).flatMap(({ title, rows }) => rows.map((row) => `${title}: ${row.title}`))
  expect(rows.filter((row, i) => rows.indexOf(row) !== i)).toEqual([])
})

test("menus fit below the title bar of a small screen, say nothing twice and end with a row", () => {
  const lists = MENUS.flatMap((menu) => {
    const entries = menuEntries(menu)
    return [entries, ...entries.flatMap((entry) => (entry.separator || !entry.items ? [] : [entry.items]))]
  })
  for (const entries of lists) {
    const rows = entries.filter((entry) => !entry.separator)
    const labels = rows.map(({ label }) => label)
    expect(labels.filter((label, i) => labels.indexOf(label) !== i)).toEqual([])
    expect([entries[0]?.separator, entries.at(-1)?.separator]).toEqual([undefined, undefined])
    expect(rows.length * 24 + (entries.length - rows.length) * 9 + 8).toBeLessThan(720 - 35 - 26)
  }
})
