/*
 * Runs `Repo` on a fresh temporary project for each test, with the installed git command as an
 * independent judge of what it wrote. Tests write files, save what `readTracked` finds, and read
 * the result back through `Repo` or git. Later ones spoil or move files behind its back and expect
 * the remaining versions to stay reachable. The helpers share `dir` and `repo`, which are set
 * before each test.
 */
import { execFile } from "node:child_process"
import { createHash } from "node:crypto"
import { chmod, mkdir, mkdtemp, readdir, readFile, rename, rm, truncate, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { promisify } from "node:util"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { guardHome } from "../../files/paths"
import { withoutHandles } from "../../files/test-no-handles"
import { readTracked } from "../../projects/source/tracked-files"
import { Repo } from "./repo"

let dir: string
let repo: Repo

beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), "pelmor-repo-"))
  repo = new Repo(dir)
  await repo.ensure()
})
afterEach(() => rm(dir, { recursive: true }))

async function write(path: string, data: string | Uint8Array) {
  await mkdir(dirname(join(dir, path)), { recursive: true })
  await writeFile(join(dir, path), data)
}
/**
 * Reads the whole folder again, so deleted files count as changes too. `options` come last and can
 * override the kind.
 */
const save = async (title = "A version", options = {}) =>
  repo.save(await readTracked(dir), { title, kind: "save", ...options })

/** A real git, as somebody runs it in the project's folder. */
async function git(...args: string[]) {
  // Both paths are relative to `cwd`. A failing git exits with an error that rejects the promise,
  // so even a call whose output is ignored checks something.
  const where = ["--git-dir=.pelmor/versions", "--work-tree=."]
  return (await promisify(execFile)("git", [...where, ...args], { cwd: dir })).stdout
}

test("a real git shows the versions and finds nothing changed, whatever the files are like", async () => {
  // `a-b.md`, `a.md` and `a/b.md` test the order in a tree: git sorts a folder as if its name
  // ended in a slash, so `a` comes after `a.md`, not before it.
  const names = [
    "index.tsx",
    "Read.md",
    "read.md",
    "-n.md",
    "a.md",
    "a/b.md",
    "a-b.md",
    "old../a.md",
    "up..\\back\\.md",
  ]
  // The last path has 404 characters: 200, a slash, 200 and `.md`. Each name in it still stays
  // below the usual limit of 255 bytes.
  const odd = ["a b/Ünï 日本.md", "e\u0301.md", 'say "hi"\n.md', `${"long ".repeat(40)}/${"long ".repeat(40)}.md`]
  for (const path of [...names, ...odd]) await write(path, `${path}\r\nsecond line\n`)
  await write("assets/captions.srt", "\uFEFF1\r\n")
  await write("empty.txt", "")
  await chmod(join(dir, "index.tsx"), 0o755)
  // The project's own `.gitignore` names `*.md`, yet those texts have to be in the version: the
  // deletion of `a.md` shows up below.
  for (const path of ["assets/clip.mov", "exports/cut.json", "cache/x.json", ".gitignore"]) await write(path, "*.md\n")
  // If git followed these attributes, it would convert line ends and encodings before comparing,
  // and could report changes that nobody made.
  await write(".gitattributes", "* text=auto eol=lf ident filter=lfs\n*.txt working-tree-encoding=UTF-16\n")

  await save("First")
  expect(await git("status", "--porcelain")).toBe("")
  await write("index.tsx", "changed")
  await rm(join(dir, "a.md"))
  // The blank first column says that git's index agrees with the newest version, so a save has to
  // keep the index in step as well.
  expect(await git("status", "--porcelain")).toBe(" D a.md\n M index.tsx\n")
  expect((await save("Second"))!.changed).toEqual(["a.md", "index.tsx"])
  expect(await git("status", "--porcelain")).toBe("")
  expect(await git("log", "--format=%s by %an")).toBe("Second by Pelmor\nFirst by Pelmor\n")
  await git("fsck", "--strict")

  // Its housekeeping packs the history, which is read on all the same.
  await git("gc", "--quiet")
  // A new `Repo` has nothing in memory from the saves, so the texts must come out of the pack.
  const texts = await new Repo(dir).filesOf((await repo.head())!)
  expect(texts).toEqual((await readTracked(dir)).files)
})

test("what a version is said to be is read back, and nothing in it can forge or break the record", async () => {
  // A line break or angle bracket let through here could end a field of the commit and start
  // another, such as a second parent.
  await save(" \n ", { author: "Eve\n<e@x> 0 +0000\nparent 1", chat: "c1\nPelmor-Kind: start", kind: "agent" })
  await save(`Pelmor-Kind: undo\n${"é".repeat(300)}`, { allowEmpty: true })
  const tree = await git("rev-parse", "HEAD^{tree}")
  const byHand = await git("-c", "user.name=Ann", "-c", "user.email=a@b", "commit-tree", tree.trim(), "-m", "By hand")
  await git("update-ref", "refs/heads/other", byHand.trim())
  // The title is cut to 200 characters: 18 up to the space after `undo`, then 182 of the 300 `é`.
  // Its text does not alter the kind, which stays `save`.
  expect(await repo.log()).toMatchObject([
    { title: `Pelmor-Kind: undo ${"é".repeat(182)}`, kind: "save", author: "Pelmor" },
    { title: "Version", kind: "agent", author: "Eve e@x 0 +0000 parent 1", chat: "c1Pelmor-Kind:start" },
  ])
  expect(await repo.log({ ref: "refs/heads/other" })).toEqual([
    { id: byHand.trim(), title: "By hand", kind: "save", author: "Ann", at: expect.any(Number) },
  ])
  expect(await repo.log({ ref: "refs/heads/none" })).toEqual([])
})

test("the first version is written without a file, and the next only for a change", async () => {
  const first = await save()
  expect(first).toEqual({ id: await repo.head(), changed: [] })
  expect(await save()).toBeNull()
  expect(await save("Named", { allowEmpty: true })).not.toBeNull()
})

test("two copies of the app on one project lose none of their versions", async () => {
  const other = new Repo(dir)
  const texts = (name: string, i: number) => ({ files: new Map([[`${name}.md`, `${i}`]]), partial: false })
  const made: (string | undefined)[] = []
  const saveAll = async (by: Repo, name: string) => {
    // Every text differs from the one before it, whichever copy saved last, so no save may return
    // null for lack of a change.
    for (let i = 0; i < 8; i++) made.push((await by.save(texts(name, i), { title: `${name} ${i}`, kind: "save" }))?.id)
  }
  await Promise.all([saveAll(repo, "a"), saveAll(other, "b")])
  // How the two copies interleave is not fixed, so both lists are sorted and only the set of ids
  // counts.
  expect((await repo.log()).map(({ id }) => id).sort()).toEqual(made.sort())
  // Also on top of what a real git has packed away.
  await git("pack-refs", "--all")
  // The folder holds no files, so this save removes the last text and counts as a change: 2 × 8 +
  // 1 = 17.
  await save()
  expect(await repo.log()).toHaveLength(17)
  expect(await repo.branches()).toEqual(["main"])
})

test("a short id names a version, never the files that begin with the same digits", async () => {
  const { id } = (await save())!
  // Enough texts that some have an id with the first digits of the version's.
  const digits = id.slice(0, 4)
  // Four hex digits have 65,536 values, so two matches take about 131,000 tries on average.
  for (let n = 0, found = 0; found < 2; n++) {
    const hash = createHash("sha1")
      .update(`blob ${`${n}`.length}\0${n}`)
      .digest("hex")
    if (hash.startsWith(digits)) await write(`${++found}.md`, `${n}`)
  }
  await save()
  expect(await repo.resolve(digits.toUpperCase())).toBe(id)
  expect(await repo.resolve(id.toUpperCase())).toBe(id)
  const blob = (await repo.treeOf(await repo.head())).get("1.md")!
  // Besides the text's full id, these are three digits, 41 digits, a branch name and digits that
  // no version begins with.
  for (const ref of [blob, id.slice(0, 3), `${id}0`, "main", "0000000"]) expect(await repo.resolve(ref), ref).toBeNull()
})

test.each([
  ["a branch that names no version", "refs/heads/main", "no id"],
  ["an emptied branch", "refs/heads/main", ""],
  ["a HEAD on no branch", "HEAD", "0123456789012345678901234567890123456789"],
  ["an emptied HEAD", "HEAD", ""],
])("%s hides no version", async (_name, file, text) => {
  for (const title of ["One", "Two"]) {
    await write("scenes/a.tsx", title)
    await save(title)
  }
  // Only the pointer is spoilt; the versions themselves stay, so `ensure` has no reason to move
  // the history aside.
  await writeFile(join(repo.gitdir, file), text)
  expect(await repo.ensure()).toBeNull()
  await write("scenes/a.tsx", "Three")
  await save("Three")
  expect((await repo.log()).map(({ title }) => title)).toEqual(["Three", "Two", "One"])
})

test("versions that can't be read for a moment are neither gone nor damaged", async () => {
  const { id } = (await save())!
  // One that has read nothing yet.
  const looks = [(repo: Repo) => repo.log(), (repo: Repo) => repo.resolve(id)]
  // A failed read has to reject: an empty log or a null would pass for a history without versions.
  for (const look of looks) await expect(withoutHandles<unknown>(() => look(new Repo(dir)))).rejects.toThrow()
  expect(await repo.log()).toHaveLength(1)
})

test("a history without its texts is moved aside whole, and a new one begins", async () => {
  await write("scenes/a.tsx", "a")
  await save()
  await rm(join(repo.gitdir, "objects"), { recursive: true })

  const aside = await repo.ensure()
  expect(aside).toMatch(/versions-broken-\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z$/)
  expect(await readdir(aside!)).toContain("config")
  expect(await readFile(join(dir, "scenes/a.tsx"), "utf8")).toBe("a")
  expect(await repo.head()).toBeNull()
  // The new history knows nothing of the old one, so a file that was saved before counts as
  // changed again.
  expect((await save())!.changed).toEqual(["scenes/a.tsx"])
})

test.each([
  ["the newest version", "HEAD", ["Five", "Three", "Two", "One"]],
  ["one in the middle", "HEAD~1", ["Five", "Four", "Two", "One"]],
  ["a folder of the newest", "HEAD:scenes", ["Five", "Four", "Three", "Two", "One"]],
  ["a text of the newest", "HEAD:scenes/a.tsx", ["Five", "Four", "Three", "Two", "One"]],
])("damage to %s hides no other version, and the next one is whole", async (_name, object, titles) => {
  for (const title of ["One", "Two", "Three", "Four"]) {
    await write("scenes/a.tsx", title)
    await save(title)
    // When `Three` is damaged, `Four` has to lead on to `Two`, although `Two` is also the newest
    // version of `side`.
    if (title === "Two") await repo.createBranch("side", (await repo.head())!)
  }
  const id = (await git("rev-parse", object)).trim()
  const path = join(repo.gitdir, "objects", id.slice(0, 2), id.slice(2))
  await chmod(path, 0o644)
  // The file is still there but can no longer be unpacked, so looking only for its existence would
  // not notice the damage.
  await truncate(path, 5)

  // Loads the module afresh, as a restart would, so nothing remembered at module level can hide
  // the damage. Assigning to `repo` makes `save` use the new class.
  vi.resetModules()
  const nextRun = await import("./repo")
  repo = new nextRun.Repo(dir)
  expect(await repo.ensure()).toBeNull()
  // Leaves `scenes/a.tsx` as it was, so `Five` needs the same text and folder again, and a damaged
  // one has to be rewritten.
  await write("b.md", "b")
  await save("Five")
  expect((await repo.log()).map(({ title }) => title)).toEqual(titles)
  expect(await new Repo(dir).filesOf((await repo.head())!)).toEqual((await readTracked(dir)).files)
})

test("a project whose disk is away gets no folder in its place", async () => {
  await rename(dir, `${dir}-away`)
  await expect(repo.ensure()).rejects.toThrow("ENOENT")
  // Put back for the clean-up, whose `rm` without `force` fails on a missing folder.
  await rename(`${dir}-away`, dir)
})

test("no write makes the folder of a project anew that was moved away meanwhile", async () => {
  const film = join(dir, "film")
  await mkdir(film)
  guardHome(film)
  const moving = new Repo(film)
  await moving.ensure()
  await rename(film, join(dir, "moved"))
  await expect(moving.createBranch("other", "0".repeat(40))).rejects.toThrow(`The project folder ${film} is missing`)
  // The rejection alone would not show whether a folder had been made on the way to it.
  expect(await readdir(dir)).not.toContain("film")
})
