/*
 * Shows a project as a card with its poster, name and key facts, and opens it on a click. A
 * project whose folder is missing stays visible, but its button is disabled and says so.
 */
import { Show } from "solid-js"
import { fpsLabel } from "../../../shared/frame-rate"
import { mediaUrl } from "../../host/media-url"
import type { ProjectInfo } from "../project/project-info"
import { formatTime } from "../ui/time-format"

export function ProjectCard(props: { project: ProjectInfo; open: () => void }) {
  // Only an explicit false counts as missing; a project that doesn't tell can still be opened.
  const isMissing = () => props.project.available === false
  return (
    <li>
      <button
        type="button"
        class="project-card"
        title={props.project.dir}
        disabled={isMissing()}
        onClick={() => props.open()}
      >
        <span class="poster">
          <Show when={props.project.poster}>{(poster) => <img src={mediaUrl(poster().path, poster().stamp)} alt="" />}</Show>
        </span>
        <span class="name">{props.project.name}</span>
        <span class="facts">{isMissing() ? "Its folder is missing" : facts(props.project)}</span>
      </button>
    </li>
  )
}

/**
 * Without a summary there are no measures to show.
 */
function facts({ summary }: ProjectInfo): string {
  if (!summary) return "Not opened yet"
  const { width, height, fps, duration } = summary
  return `${width} × ${height} · ${fpsLabel(fps)} fps · ${formatTime(duration, "standard").slice(0, -3)}`
}
