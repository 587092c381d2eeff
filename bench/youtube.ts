// Stands in for YouTube and Google's sign-in until it is ended, so that publishing can be tried by hand without an account.
// `youtube 2` takes 2 MB a second. What is typed meanwhile gives it a bad day: `help` lists how.
import { createInterface } from "node:readline"
import { startTestService } from "../src/main/publish/test-service"

const service = await startTestService()
// `youtube 2` gives 2 * 1e6 = 2,000,000 bytes a second; without a number it is 10,000,000.
service.state.speed = Number(process.argv[3] ?? 10) * 1e6
console.log(
  `PELMOR_YOUTUBE_SERVICE=${service.base} PELMOR_YOUTUBE_CLIENT_ID=trial PELMOR_YOUTUBE_CLIENT_SECRET=trial ./start\n`,
)

const isPiece = (request: string, range = "*") => request.startsWith("PUT /session/") && !range.includes("*")
/**
 * `busy` and `refuse` replace each other, since both set `weather`, while `stuck` stays beside
 * them until `fine`. `fine` brings back neither a revoked permission nor the earlier channel.
 */
const DAYS: Record<string, [what: string, begin: (word?: string) => void]> = {
  fine: ["all is well again", () => Object.assign(service.state, { weather: () => undefined, processes: true })],
  busy: [
    "every third answer is that it can't now",
    () => {
      service.state.weather = () => (Math.random() < 1 / 3 ? { status: 503 } : undefined)
    },
  ],
  refuse: [
    "it takes no file",
    () => {
      service.state.weather = (request, range) => (isPiece(request, range) ? { status: 400 } : undefined)
    },
  ],
  stuck: ["videos are processed without end", () => Object.assign(service.state, { processes: false })],
  expire: ["access that was given ends early", () => service.endAccess()],
  revoke: [
    "the person takes the permission away at Google",
    () => {
      service.revoked.push(`refresh-${service.state.channel}`)
      service.endAccess()
    },
  ],
  channel: [
    "`channel UCtwo`: who signs in next has that one",
    (channel = "UCone") => {
      service.state.channel = channel
    },
  ],
  public: [
    "`public v1`: that video's time has come",
    (id = "") => Object.assign(service.videos.get(id) ?? {}, { status: { privacyStatus: "public" } }),
  ],
}
createInterface({ input: process.stdin }).on("line", (line) => {
  // Words after the second are dropped. A name that isn't in `DAYS`, such as `help` or an empty
  // line, prints the list.
  const [name = "", word] = line.trim().split(/\s+/)
  const day = DAYS[name]
  if (day) day[1](word)
  console.log(
    day
      ? `${name}: ${day[0]}`
      : Object.entries(DAYS)
          .map(([name, [what]]) => `${name}: ${what}`)
          .join("\n"),
  )
})

let shown = ""
setInterval(() => {
  const videos = [...service.videos.values()].map(
    ({ id, channel, title, bytes, size, status, thumbnail, playlists }) => {
      const { privacyStatus, publishAt = "" } = status
      const more = `thumbnail ${thumbnail ?? 0} ${playlists}`
      return `${id} ${channel} "${title}" ${bytes.length}/${size} ${privacyStatus} ${publishAt} ${more}`
    },
  )
  const next = videos.join("\n") || "The channel is empty."
  // Prints only what differs from the last time; the first round always does, as `shown` starts
  // empty.
  if (next !== shown) console.log(`${new Date().toLocaleTimeString()}\n${next}`)
  shown = next
}, 500)
