/*
 * Checks which path or address a src resolves to, and with which code and sentence a src is
 * refused. One temporary tree, built before the tests, holds a project, its workspace's library
 * and the shared library, while small stubs stand in for the projects and the asset records. Files
 * are empty, since resolving looks at where they are and not at what they hold.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from "node:fs/promises"
import { homedir, tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import { Sources } from "./sources"

let root = ""
let sources: Sources
const inRoot = (path: string) => join(root, path)

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), "pelmor-sources-"))
  sources = new Sources({
    rootDir: root,
    get: () => ({ dir: inRoot("film") }),
    workspaceOf: () => ({ name: "Cooking", dir: inRoot("cooking") }),
  })
  sources.records = {
    // Knows a single content id, so any other name that isn't found in the project goes on to the
    // not-found refusal.
    sourceOf: async (_project, id) => (id === "0123456789abcdef" ? "/footage/a.mp4" : undefined),
    offline: async () => undefined,
  }
  // a.mp4 lies both in the project's assets and beside them, which shows that assets are looked at
  // first; b.mp4 lies only beside them.
  const paths = [
    ...["film/assets/a.mp4", "film/a.mp4", "film/b.mp4", "secret.txt"],
    ...["cooking/.pelmor/assets/logos/mark.png", ".pelmor/assets/bed.opus"],
  ]
  for (const path of paths) {
    await mkdir(dirname(inRoot(path)), { recursive: true })
    await writeFile(inRoot(path), "")
  }
  // A link without its target still resolves in a project, whereas the one in the shared library
  // below is refused.
  await symlink("/unplugged/c.mp4", inRoot("film/assets/c.mp4"))
  // Leads from the library back to the root, so shared:out/secret.txt reaches a real file and is
  // refused for where it lies, not for being absent.
  await symlink(root, inRoot(".pelmor/assets/out"))
  await symlink("/unplugged/d.mp4", inRoot(".pelmor/assets/d.mp4"))
})
afterAll(() => rm(root, { recursive: true, force: true }))

test.each([
  ["HTTPS://nowhere.invalid/a.mp4", "HTTPS://nowhere.invalid/a.mp4"],
  ["data:image/png;base64,AA", "data:image/png;base64,AA"],
  ["file:///a%20b.mp4", "/a b.mp4"],
  ["/a.mp4", "/a.mp4"],
  ["~/a.mp4", join(homedir(), "a.mp4")],
  ["a.mp4", "<root>/film/assets/a.mp4"],
  ["b.mp4", "<root>/film/b.mp4"],
  ["c.mp4", "<root>/film/assets/c.mp4"],
  ["0123456789abcdef", "/footage/a.mp4"],
  ["workspace:logos/mark.png", "<root>/cooking/.pelmor/assets/logos/mark.png"],
  ["shared:bed.opus", "<root>/.pelmor/assets/bed.opus"],
])("%s is %s", async (src, path) => {
  // The table is built before beforeAll has made the folder, so its rows carry a placeholder that
  // is filled in here.
  expect(await sources.resolveSrc("film", src)).toBe(path.replace("<root>", root))
})

// For ../secret.txt the first try, film/secret.txt, is inside the project but absent; the second,
// beside film, leaves it and is refused.
test.each([
  ["http://127.0.0.1/camera.mp4", "invalid-input", "media comes from https: addresses only"],
  ["../secret.txt", "invalid-input", "Path leaves the project: ../secret.txt."],
  ["file://clips/a.mp4", "invalid-input", "file://clips/a.mp4 is no file address."],
  ["file:///100%.mp4", "invalid-input", "file:///100%.mp4 is no file address."],
  ["gone.mp4", "not-found", 'No asset "gone.mp4" in film/assets.'],
  ["shared:gone.opus", "not-found", "shared:gone.opus is offline: there is no such file in the shared assets"],
  ["shared:d.mp4", "not-found", "is a link whose file has gone"],
  ["shared:out/secret.txt", "invalid-input", "is a link to a file outside the library"],
  ["shared:", "invalid-input", '"shared:" names no file'],
  ["shared:../secret.txt", "invalid-input", "leaves the library folder"],
  ["workspace:logos/../../x.png", "invalid-input", "leaves the library folder"],
  ["shared:/etc/passwd", "invalid-input", "is an absolute path"],
  ["shared:C:/x.png", "invalid-input", "is an absolute path"],
  ["shared:a//b.png", "invalid-input", 'has an empty or "." folder in it'],
  ["shared:a\\b.png", "invalid-input", 'uses "\\"'],
])("%s is refused", async (src, code, sentence) => {
  const refusal = expect(sources.resolveSrc("film", src)).rejects
  await refusal.toMatchObject({ code, message: expect.stringContaining(sentence) })
})

test("without a project only what needs none resolves", async () => {
  // The shared library hangs on the root folder alone, while a bare name needs a project to be
  // looked up in.
  expect(await sources.resolveSrc(undefined, "shared:bed.opus")).toBe(inRoot(".pelmor/assets/bed.opus"))
  await expect(sources.resolveSrc(undefined, "a.mp4")).rejects.toMatchObject({ code: "no-project" })
})
