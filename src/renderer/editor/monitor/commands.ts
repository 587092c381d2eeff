/*
 * Lists the playback commands for the menus and for whatever runs commands by id. Most change the
 * time or the state of the project they are handed, and the four steps by frame or second share
 * one helper.
 */
import { shuttle } from "../actions/shuttle"
import { projectCommands } from "../commands/command"
import type { EditorProject } from "../project/editor-project"
import { loop, setLoop } from "../project/playback/preferences"

/**
 * The distance is a function because the frame rate is known only once there is a project: at 25
 * fps, one frame forward adds 0.04 seconds. The sum is snapped before it is set, so small errors
 * don't add up over many steps.
 */
const step = (seconds: (project: EditorProject) => number) => (project: EditorProject) =>
  project.playback.setTime(project.picture.snap(project.playhead.time() + seconds(project)))

/** Moves through the film. */
export const PLAYBACK_COMMANDS = projectCommands([
  {
    id: "play.toggle",
    title: "Play or Pause",
    words: "stop start",
    icon: "play",
    menu: "Playback",
    run: ({ playback }) => playback.toggle(),
  },
  { id: "play.shuttleLeft", title: "Shuttle Left", menu: "Playback", run: (project) => shuttle(project, -1) },
  { id: "play.shuttleStop", title: "Shuttle Stop", menu: "Playback", run: ({ playback }) => playback.pause() },
  { id: "play.shuttleRight", title: "Shuttle Right", menu: "Playback", run: (project) => shuttle(project, 1) },
  {
    id: "play.loop",
    title: "Loop Playback",
    icon: "loop",
    menu: "Playback",
    group: 1,
    isChecked: loop,
    // Needs no project: the setting lives in the preferences.
    run: () => setLoop(!loop()),
  },
  {
    id: "play.start",
    title: "Go to Start",
    menu: "Playback",
    group: 2,
    // The start of the work area, which need not be zero.
    run: ({ playback, picture }) => playback.setTime(picture.workarea()[0]),
  },
  {
    id: "play.end",
    title: "Go to End",
    menu: "Playback",
    group: 2,
    run: ({ playback, picture }) => playback.setTime(picture.workarea()[1]),
  },
  {
    id: "play.prevFrame",
    title: "Back One Frame",
    menu: "Playback",
    group: 3,
    run: step(({ picture }) => -1 / picture.fps()),
  },
  {
    id: "play.nextFrame",
    title: "Forward One Frame",
    menu: "Playback",
    group: 3,
    run: step(({ picture }) => 1 / picture.fps()),
  },
  { id: "play.backSecond", title: "Back One Second", menu: "Playback", group: 3, run: step(() => -1) },
  { id: "play.forwardSecond", title: "Forward One Second", menu: "Playback", group: 3, run: step(() => 1) },
])
