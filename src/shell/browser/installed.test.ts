/*
 * Checks which programs `checkBrowser` accepts, using small shell scripts that print a version as
 * a browser would.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, test } from "vitest"
import { checkBrowser } from "./installed"

const folder = mkdtempSync(join(tmpdir(), "pelmor-installed-"))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

function program(name: string, version: string): string {
  const path = join(folder, name)
  writeFileSync(path, `#!/bin/sh\necho "${version} on Debian 12"\n`, { mode: 0o755 })
  return path
}

test.skipIf(process.platform === "win32")("a browser is missing, too old or fit", async () => {
  await expect(checkBrowser(undefined, folder)).rejects.toThrow(/found none: install /)
  await expect(checkBrowser(join(folder, "none"), folder)).rejects.toThrow("PELMOR_BROWSER names no program")
  const old = program("old", "Chromium 98.0.4758.102")
  const told = /Pelmor needs Chromium \d+ or later and found 98: install /
  await expect(checkBrowser(old, folder)).rejects.toThrow(told)
  // The first call stored 98 in the folder's `version` file; this one reads it from there and has
  // to fail alike.
  await expect(checkBrowser(old, folder)).rejects.toThrow(told)
  await checkBrowser(program("new", "Google Chrome 199.0.1.2"), folder)
  // "A browser on Debian 12" holds no four-part number, so no version is known, and an unknown one
  // passes.
  await checkBrowser(program("unknown", "A browser"), folder)
})
