// Stands in for YouTube and Google's sign-in until it is ended, so that publishing can be tried by hand without an account.
// `youtube 2` takes 2 MB a second.
import { startTestService } from "../src/main/publish/test-service"

const service = await startTestService()
service.state.speed = Number(process.argv[3] ?? 10) * 1e6
service.state.listsAfterMs = 5000
console.log(
  `PELMOR_YOUTUBE_SERVICE=${service.base} PELMOR_YOUTUBE_CLIENT_ID=trial PELMOR_YOUTUBE_CLIENT_SECRET=trial ./start\n`,
)

let shown = ""
setInterval(() => {
  const videos = [...service.videos.values()].map(({ id, title, bytes, size, status, thumbnail = 0, playlists }) => {
    const { privacyStatus, publishAt = "" } = status
    return `${id} "${title}" ${bytes.length}/${size} ${privacyStatus} ${publishAt} thumbnail ${thumbnail} ${playlists}`
  })
  const next = videos.join("\n") || "The channel is empty."
  if (next !== shown) console.log(`${new Date().toLocaleTimeString()}\n${next}`)
  shown = next
}, 500)
