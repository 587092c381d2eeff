/*
 * Tests the downloader's wrapper without reaching a real site. Shell scripts play yt-dlp and note
 * their calls, small films made on the spot play the media, and a fake fetch plays the release
 * page. The tests follow a download from page info to library file, then cover name clashes,
 * retries, cancelling and installing, and end with the plain text helpers. They share one test
 * folder, so each uses subfolders of its own.
 */
import { createHash } from "node:crypto"
import { chmod, mkdir, readdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { testFolder } from "../../media/test-media"
import { classify, creatorUrl, lastError } from "./failures"
import { parseFlatLines } from "./listing"
import { Program } from "./program"
import { fileStem, YtDlp } from "./yt-dlp"

const media = testFolder()

/** A program that behaves as the downloader does, as `script` says; it notes each call. */
async function standIn(name: string, script: string): Promise<{ ytDlp: YtDlp; calls(): Promise<string[]> }> {
  // The folder bears a release's name, as in a real install, because versionOf reads the version
  // from there.
  const folder = join(media.path, name, "2026.12.01")
  const [program, log] = [join(folder, "yt-dlp"), join(folder, "calls")]
  await mkdir(folder, { recursive: true })
  await writeFile(log, "")
  // Each call adds its arguments as one line to the log, so the number of lines is the number of
  // runs.
  await writeFile(program, `#!/bin/sh\necho "$*" >> '${log}'\n${script}\n`)
  await chmod(program, 0o755)
  return {
    ytDlp: new YtDlp({ ensure: async () => program }),
    calls: async () => (await readFile(log, "utf8")).trim().split("\n"),
  }
}

test("a video comes as its site has it, is used again, and leaves nothing behind when it is broken", async () => {
  // faststart puts the index at the front of the file. The truncated copy further down therefore
  // still has a readable header that tells the full length.
  const video = await media.make(
    "v.mp4",
    "-f",
    "lavfi",
    "-i",
    "testsrc=s=64x36:d=2",
    "-c:v",
    "libx264",
    "-movflags",
    "faststart",
  )
  const sound = await media.make("a.m4a", "-f", "lavfi", "-i", "sine=d=2", "-c:a", "aac")
  // The id holds a slash, which can't stand in a file name, and the page's address differs from
  // the one asked for. Both show up in the result below.
  const info = `{"id":"a/b","title":"Launch","webpage_url":"https://tube.example/a"}`
  // Page info is printed for the first kind of call. For the other, the script finds the folder
  // after -P and leaves picture and sound as separate files there, plus a stray partial one.
  const { ytDlp, calls } = await standIn(
    "whole",
    `case "$*" in
  *--dump-single-json*) echo '${info}' ;;
  *) while [ "$1" != -P ]; do shift; done; mkdir -p "$2"; cp '${video}' "$2/a.f1.mp4"; cp '${sound}' "$2/a.f2.m4a"; touch "$2/x.part" ;;
esac`,
  )
  const libraryRoot = join(media.path, "assets")
  const ask = { url: "https://tube.example/short", kind: "video" as const, libraryRoot }
  const found = await ytDlp.download(ask)
  expect(found).toMatchObject({ libraryPath: "footage/a_b.mp4", sourceUrl: "https://tube.example/a", reused: false })
  expect(found.duration).toBeCloseTo(2, 1)
  expect(await ytDlp.download(ask)).toMatchObject({ reused: true })
  // Two runs for the first download, one for the info and one for the files. The second needs only
  // the info to find that the film is already there.
  expect(await calls()).toHaveLength(3)
  expect((await calls())[0]).toMatch(/^--ignore-config --no-js-runtimes --js-runtimes node:\S+ --no-playlist/)
  await expect(ytDlp.download({ ...ask, folder: "../x" })).rejects.toMatchObject({ code: "invalid-input" })

  // This script ends without an error but writes nothing, so success can't be judged by the exit
  // code alone.
  const empty = await standIn("empty", `case "$*" in *--dump-single-json*) echo '{"id":"half"}' ;; esac`)
  await expect(empty.ytDlp.download(ask)).rejects.toThrow("wrote no file")

  const half = await standIn(
    "half",
    `case "$*" in
  *--dump-single-json*) echo '{"id":"half"}' ;;
  *) while [ "$1" != -P ]; do shift; done; mkdir -p "$2"; head -c 4000 '${video}' > "$2/half.mp4" ;;
esac`,
  )
  await expect(half.ytDlp.download(ask)).rejects.toThrow("Only a part")
  // Only the first film is left: neither the separate tracks and the stray part nor the truncated
  // download may remain in the library.
  expect(await readdir(join(libraryRoot, "footage"))).toEqual(["a_b.mp4"])
})

test("films of two sites that bear the same name are two", async () => {
  const film = (seconds: number) => media.make(`${seconds}.mp4`, "-f", "lavfi", "-i", `testsrc=s=64x36:d=${seconds}`)
  const [one, other] = [await film(1), await film(3)]
  // Both sites give the id master, and only the address tells them apart. The script copies the
  // film whose path stands in the x field of the info file it is handed, so mixed-up info would
  // show as a wrong duration.
  const { ytDlp } = await standIn(
    "master",
    `case "$*" in
  *--dump-single-json*one.example*) echo '{"id":"master","webpage_url":"https://one.example","x":"${one}"}' ;;
  *--dump-single-json*) echo '{"id":"master","webpage_url":"https://other.example","x":"${other}"}' ;;
  *) info="$9"; while [ "$1" != -P ]; do [ "$1" = --load-info-json ] && info=$2; shift; done
     mkdir -p "$2"; cp "$(sed 's/.*"x":"\\([^"]*\\)".*/\\1/' "$info")" "$2/master.mp4" ;;
esac`,
  )
  const libraryRoot = join(media.path, "two-sites")
  const ask = (url: string) => ytDlp.download({ url, kind: "video", libraryRoot })
  // Both downloads start at once, so they compete for the same file name.
  const both = () => Promise.all(["https://one.example", "https://other.example"].map(ask))
  const first = await both()
  expect(first.map(({ duration }) => Math.round(duration))).toEqual([1, 3])
  // Sorted, because which of the two gets the plain name depends on who is first.
  expect(first.map(({ libraryPath }) => libraryPath).sort()).toEqual(["footage/master-2.mp4", "footage/master.mp4"])
  const again = await both()
  // Each address has to find its own film again, not its namesake: paths and durations stay the
  // same and only reused changes.
  expect(again).toEqual(first.map((film) => ({ ...film, reused: true })))
})

test("a network that fails is tried twice, and a canceled call ends at once", async () => {
  const offline = await standIn("offline", "echo 'ERROR: [x] y: Connection refused' >&2; exit 1")
  await expect(offline.ytDlp.search({ query: "rain", limit: 2 })).rejects.toThrow("Could not reach the site")
  // One search makes two runs: the first and a single retry.
  expect(await offline.calls()).toHaveLength(2)
  const slow = await standIn("slow", "sleep 60")
  // Its program never arrives, so canceling has to work while waiting for the install as well as
  // during a run.
  const installing = new YtDlp({ ensure: () => new Promise(() => {}) })
  const began = performance.now()
  for (const ytDlp of [slow.ytDlp, installing]) {
    const canceled = ytDlp.search({ query: "rain", limit: 2 }, AbortSignal.timeout(300))
    await expect(canceled).rejects.toMatchObject({ code: "canceled" })
  }
  // Far less than the 60 seconds that the slow script sleeps, so passing means that nobody waited
  // for it to finish.
  expect(performance.now() - began).toBeLessThan(20_000)
})

test("the program is fetched once, and only runs when it is what was published", async () => {
  const program = Buffer.from("#!/bin/sh\n")
  // The fake release reads this variable at each request, so changing it later publishes another
  // sum for the same program.
  let sum = createHash("sha256").update(program).digest("hex")
  const asked: string[] = []
  const release = (async (url: string) => {
    asked.push(url.split("/").at(-1)!)
    if (url.endsWith("/latest"))
      return new Response(null, { status: 302, headers: { location: "/releases/tag/2026.12.01" } })
    // Another file's sum comes first, so taking the first line instead of the matching name would
    // fail.
    return new Response(url.endsWith("SUMS") ? `${"0".repeat(64)}  other\n${sum}  yt-dlp_linux\n` : program)
  }) as unknown as typeof fetch
  const uses = { fetch: release, platform: "linux", arch: "x64" }
  const installed = new Program({ folder: join(media.path, "bin"), ...uses })
  const [first, second] = await Promise.all([installed.ensure(), installed.ensure()])
  expect(first).toBe(second)
  expect(await readFile(first)).toEqual(program)
  // Two calls at once ask for each thing a single time, and the sums come before the program. The
  // second call finds the state that the first one wrote.
  expect(asked).toEqual(["latest", "SHA2-256SUMS", "yt-dlp_linux"])
  sum = "f".repeat(64)
  // A fresh folder is needed, since an installed copy would be returned without any download.
  const folder = join(media.path, "wrong")
  await expect(new Program({ folder, ...uses }).ensure()).rejects.toThrow("checksum mismatch")
  // Neither the program nor its temporary file may remain after a mismatch. The catch also accepts
  // that the folder doesn't exist.
  expect(await readdir(folder).catch(() => [])).toEqual([])
})

// The first row has a warning about cookies, which would mean signin if the error line didn't take
// precedence. The row with 429 also matches a network phrase, so it depends on limited being tried
// earlier.
test.each([
  ["WARNING: use --cookies\nERROR: [x] y: HTTP Error 404: Not Found", "HTTP Error 404: Not Found", "unavailable"],
  ["ERROR: [youtube] abc: Sign in to confirm you're not a bot", "Sign in to confirm you're not a bot", "signin"],
  ["ERROR: [a] b: Unable to download webpage: <urlopen error timed out>", undefined, "network"],
  ["ERROR: [a] b: Unable to download webpage: HTTP Error 429: Too Many Requests", undefined, "limited"],
  [
    "ERROR: [download] Got error: Downloaded 12 bytes, expected 24 bytes. Giving up after 10 retries",
    undefined,
    "network",
  ],
  ["ERROR: Unable to download API page: <urlopen error [Errno -2] Name or service not known>", undefined, "network"],
  ["ERROR: nsig extraction failed", "nsig extraction failed", "extraction"],
])("%s", (stderr, reason, trouble) => {
  // Rows without a reason check only the kind of trouble.
  if (reason) expect(lastError(stderr)).toBe(reason)
  expect(classify(stderr)).toBe(trouble)
})

test("names, creators and lists are read as people and sites write them", () => {
  // Separators become underscores, leading dots shrink to one underscore, and an empty name gets a
  // word of its own.
  expect(["a/b:c", "..hidden", ""].map(fileStem)).toEqual(["a_b_c", "_hidden", "download"])
  expect(creatorUrl("@some.one")).toBe("https://www.youtube.com/@some.one")
  const channel = "https://youtube.com/channel/UC0123456789012345678901"
  const ways = ["@one/videos", "@one?si=x1", "@one/shorts?view=0#top", "@one/", "One/featured/", "One?si=x1"]
  expect(ways.map((way) => creatorUrl(`https://youtube.com/${way}`).slice(20))).toEqual([
    "@one",
    "@one",
    "@one",
    "@one",
    "One",
    "One",
  ])
  expect(creatorUrl(`${channel}/about?si=x1`)).toBe(channel)
  expect(() => creatorUrl("a b")).toThrow("handle like @name")
  // Of the four lines only the third counts: the others are a note, broken JSON and a record
  // without an id. Its channel comes from the playlist, its address is built from the id, and its
  // timestamp is in seconds.
  const lines = 'Hello\n{broken\n{"id":"x","playlist_channel":"C","timestamp":1793836800}\n{"title":"no id"}'
  expect(parseFlatLines(lines)).toMatchObject([
    { id: "x", channel: "C", url: "https://www.youtube.com/watch?v=x", publishedAt: "2026-11-05T00:00:00.000Z" },
  ])
})
