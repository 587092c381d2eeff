/*
 * Turns each kind of thing that lies in a skill into a FileRow. A row picks its title, picture and
 * menu from the file's data and leaves the work to the shared actions: media goes to the viewer,
 * text is opened for reading, and the closing menu rows come from removal. Paths stay relative to
 * the skill's folder here; the actions make them full where a file has to be shown.
 */
import { mediaUrl } from "../../../../host/media-url"
import { exampleTitle, size } from "../texts"
import { FileRow } from "./file-row"
import type { SkillActions } from "./skill-actions"
import { type Example, type Motion, mediaKind, type Reference, type SkillFile } from "./skill-files"

// What lies in a skill, a row for each.

interface Of {
  actions: SkillActions
}

/**
 * "references/clip.mp4" gives "clip.mp4". Without a slash lastIndexOf gives -1, so the slice
 * starts at 0 and keeps the whole path.
 */
const nameOf = (path: string) => path.slice(path.lastIndexOf("/") + 1)
/**
 * Gives a list of none or one, so that an optional file can be spread into a longer list without
 * leaving a gap.
 */
const there = (path: string | undefined) => (path === undefined ? [] : [path])

/**
 * Removing a reference also removes its notes and frames, which would otherwise stay behind
 * without the file they describe. Sound gets no thumbnail and falls back to the icon.
 */
export function ReferenceRow({ actions, path, kind, notes, overview, strips, bytes }: Reference & Of) {
  const title = nameOf(path)
  // The menu turns Frames off when this is empty, because view tells the kind of media from its
  // first path.
  const frames = [...there(overview), ...strips]
  return (
    <FileRow
      title={title}
      detail={`${notes ? "Studied · " : ""}${size(bytes)}`}
      icon={kind === "audio" ? "audio" : "fileMedia"}
      picture={kind !== "audio" && <Thumb actions={actions} path={path} isVideo={kind === "video"} />}
      open={() => actions.view(title, path)}
      menu={() => [
        { label: "Frames", disabled: frames.length === 0, run: () => actions.view(title, ...frames) },
        { label: "Notes", disabled: !notes, run: () => actions.read(notes) },
        ...actions.removal(title, [path, ...there(notes), ...frames]),
      ]}
    />
  )
}

export function MotionRow({ actions, path, name, frames }: Motion & Of) {
  // Undefined when the motion has no frames. The row then has no thumbnail, and a click opens the
  // markup instead of the viewer.
  const [first] = frames
  const openText = () => actions.read(path)
  return (
    <FileRow
      title={name}
      icon="fileCode"
      picture={first && <Thumb actions={actions} path={first} />}
      open={() => (first ? actions.view(name, ...frames) : openText())}
      menu={() => [{ label: "Open Markup", run: openText }, ...actions.removal(name, [path, ...frames])]}
    />
  )
}

/**
 * A click plays the example's video if it has one; otherwise it does the same as the menu and
 * opens a copy as a project.
 */
export function ExampleRow({ actions, slug, poster, video, files, bytes }: Example & Of) {
  const title = exampleTitle(slug)
  const openCopy = () => void actions.openExample(slug)
  return (
    <FileRow
      title={title}
      detail={`${files.length} files · ${size(bytes)}`}
      icon="video"
      picture={poster && <Thumb actions={actions} path={poster} />}
      open={() => (video ? actions.view(title, video) : openCopy())}
      menu={() => [{ label: "Open a Copy as Project", run: openCopy }, ...actions.removal(title, files)]}
    />
  )
}

/**
 * The title is the whole path, which tells apart files of the same name in different folders.
 */
export function OtherRow({ actions, path, bytes }: SkillFile & Of) {
  // A file with no media kind is read as text, since the viewer needs a kind.
  const open = () => (mediaKind(path) ? actions.view(nameOf(path), path) : actions.read(path))
  return (
    <FileRow
      title={path}
      icon={mediaKind(path) ? "fileMedia" : "file"}
      detail={size(bytes)}
      open={open}
      menu={() => [{ label: "Open", run: open }, ...actions.removal(nameOf(path), [path])]}
    />
  )
}

/**
 * Without isVideo the path is taken for a picture, which is how motions and examples pass their
 * stills.
 */
function Thumb({ actions, path, isVideo }: Of & { path: string; isVideo?: boolean }) {
  const address = mediaUrl(actions.fullPath(path))
  // The first frame of many videos is black.
  return isVideo ? (
    <video src={`${address}#t=1`} preload="metadata" muted />
  ) : (
    <img src={address} alt="" loading="lazy" />
  )
}
