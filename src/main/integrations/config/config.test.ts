/*
 * Checks that both formats add, replace and remove one entry in a configuration's text and leave
 * the rest as it was. Each sample text is written, read, written again and cleared; after that
 * come a TOML entry with a table below it and texts that are refused with a reason.
 */
import { expect, test } from "vitest"
import { formats } from "./config-file"

const entry = { command: "/bin/pelmor", args: ["mcp"] }

const commented = `{
  // my servers
  "mcpServers": {
    "docs": {"url": "http://x//y", "glob": "**/*.ts",}, // keep
  },
}
`
/**
 * The line `[ "b" ],` looks like a table's header but is part of a list, so tables can't be found
 * line by line.
 */
const tables = `model = "o3" # mine

# the documents
[mcp_servers.docs]
args = [
  "a",
[ "b" ],
]
`

test.each([
  ["json", "no text", "", `{\n  "servers": {\n    "pelmor": {\n      "command": "/bin/pelmor",`],
  ["json", "comments and trailing commas", commented, `// keep\n    "pelmor": {\n      "command": "/bin/pelmor",`],
  ["json", "tabs", `{\n\t"a": {\n\t}\n}\n`, `\n\t"servers": {\n\t\t"pelmor": {\n\t\t\t"command"`],
  ["json", "Windows lines", `{\r\n    "a": 1\r\n}\r\n`, `1,\r\n    "servers": {\r\n        "pelmor": {\r\n`],
  ["toml", "no text", "", `[servers.pelmor]\ncommand = "/bin/pelmor"\nargs = ["mcp"]\n`],
  ["toml", "comments and lists over lines", tables, `${tables}\n[servers.pelmor]\n`],
  ["toml", "Windows lines", "a = 1\r\n", `a = 1\r\n\r\n[servers.pelmor]\r\ncommand`],
] as const)("%s with %s gets an entry, and is as before without it", async (name, _what, text, written) => {
  const format = formats[name]
  const path = [text === commented ? "mcpServers" : "servers", "pelmor"]
  const added = await format.write(text, path, entry)
  expect(added).toContain(written)
  expect(await format.read(added, path)).toEqual(entry)
  // Connecting twice must not let the file grow, not even by a blank line.
  expect(await format.write(added, path, entry)).toBe(added)
  const removed = await format.remove(added, path)
  expect(await format.read(removed, path)).toBeUndefined()
  // In the other JSON samples `write` had to create "servers", and `remove` leaves that object
  // behind, empty.
  if (text === commented || name === "toml") expect(removed).toBe(text)
})

test("a table's own settings stay when it is written anew, and go with it", async () => {
  const path = ["mcp_servers", "pelmor"]
  const text = `[mcp_servers.pelmor]
url = "http://x" # old
[mcp_servers.pelmor.tools.open]
approve = true

# the next one
[mcp_servers.docs]
command = "docs"
`
  // Only the table with exactly this path is replaced; `tools.open` lies deeper and stays, and the
  // new table goes to the end of the text.
  const renewed = await formats.toml.write(text, path, entry)
  expect(await formats.toml.read(renewed, path)).toEqual({ ...entry, tools: { open: { approve: true } } })
  expect(await formats.toml.remove(renewed, path)).toBe(`\n# the next one\n[mcp_servers.docs]\ncommand = "docs"\n`)
})

// The last two are valid files, but "servers" is a list in one and a single inline value in the
// other, so there is no place for an entry.
test.each([
  ["json", `{"a": }`, "is not valid JSON"],
  ["json", `{"servers": []}`, 'has something else than servers at "servers"'],
  ["toml", "a = ", "is not valid TOML"],
  ["toml", "servers = { docs = { command = 'x' } }", 'has all of "servers" in one value'],
] as const)("%s %j is refused", async (name, text, why) => {
  await expect(formats[name].write(text, ["servers", "pelmor"], entry)).rejects.toThrow(why)
})
