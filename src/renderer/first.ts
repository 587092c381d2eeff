// Runs before the rest of the page has loaded: what the open film needs starts meanwhile.
import { openRemembered } from "./host/media/live/open-video"
import { prepareRealm } from "./host/realm"

if (new URLSearchParams(location.search).get("role") === "editor") {
  prepareRealm()
  openRemembered()
}
