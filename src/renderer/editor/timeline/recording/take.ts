// A voice-over take: the microphone records while the scene plays, and what was said lands on the lane where it was asked
// for.

import { createEffect, createRoot, createSignal } from "solid-js"
import { round } from "../../../../shared/numbers"
import { pendingAddress } from "../../../../shared/source/address"
import { within } from "../../../../shared/within"
import { previewMix } from "../../../host/sound/preview-mix"
import { placeNew } from "../../cuts/paste/paste"
import { freeLane } from "../../lanes/landing/free-lanes"
import { isSwitchedOn } from "../../lanes/state/lane-state"
import type { Lane } from "../../lanes/tracks"
import type { EditorProject } from "../../project/editor-project"
import type { Playhead } from "../../project/playback/playhead"
import { ask } from "../../ui/dialog/ask"
import { errText, notify } from "../../ui/toast"
import { type RecordedSound, startRecording } from "./recorder"

/** The scene waits so long for the microphone, so that nothing is lost of what is said to its first picture. */
const WAIT_MS = 500

/** The lane that is recorded for, also while the microphone is being opened. */
export const [recording, setRecording] = createSignal<string | null>(null)

/** Ends the take that runs. */
let stopTake: (() => void) | undefined

/** Where a take goes. An edit or another scene on show must not lead it astray. */
interface Target {
  project: EditorProject
  lane: Lane
  scene: string
}

/** Starts a take for an audio lane, or ends the one that runs. */
export async function toggleTake(project: EditorProject, lane: Lane): Promise<void> {
  if (stopTake) {
    stopTake()
    return
  }
  if (recording() !== null) return
  if (isSwitchedOn(project.view.tracks(), lane.id, "locked")) {
    notify("This track is locked. Unlock it to record onto it.", "error")
    return
  }
  const scene = project.picture.scene()?.source
  if (!scene) {
    notify("Open a scene first: a take is added to it.", "error")
    return
  }
  project.playback.pause()
  setRecording(lane.id)
  const microphone = await openMicrophone().catch((error) => {
    notify(`Pelmor cannot use a microphone: ${errText(error)}. Check the system's microphone permission.`, "error")
  })
  if (!microphone) {
    setRecording(null)
    return
  }
  try {
    await record(microphone, { project, lane, scene })
  } catch (error) {
    close(microphone)
    setRecording(null)
    notify(`Pelmor cannot record from this microphone: ${errText(error)}.`, "error")
  }
}

/** Tells of takes during which the app ended: they are among the project's files. */
export async function recoverTakes({ main, id }: EditorProject): Promise<void> {
  const saved = await main.invoke("project:recover-takes", id).catch(() => [])
  if (saved.length === 0) return
  notify(
    `A voice-over was cut off when Pelmor ended. What there is of it is in the Project panel: ${saved.join(", ")}.`,
    "error",
  )
}

/** What makes speech clearer in a call takes from its sound. */
const openMicrophone = () =>
  navigator.mediaDevices.getUserMedia({
    audio: { echoCancellation: false, noiseSuppression: false, autoGainControl: false },
  })

function close(microphone: MediaStream): void {
  for (const track of microphone.getTracks()) track.stop()
}

async function record(microphone: MediaStream, target: Target): Promise<void> {
  const { project } = target
  const name = crypto.randomUUID()
  const recording = startRecording(microphone.getAudioTracks()[0]!, (bytes) => {
    // In case that the app ends before the take does.
    void project.main.invoke("project:keep-take", project.id, name, bytes).catch(() => {})
  })
  await within(WAIT_MS, recording.heard)
  project.playback.play()
  const [at, playsMs] = [project.playhead.time(), performance.now()]
  let heardMs = playsMs
  const end = () => {
    if (stopTake !== end) return
    stopTake = undefined
    stopWatching()
    setRecording(null)
    heardMs = previewMix.sceneHeardMs(at) ?? playsMs
    recording.stop()
    project.playback.pause()
  }
  stopTake = end
  const stopWatching = onPlaybackOver(project.playhead, at, end)
  void recording.ended.then((sound) => {
    // Also when the microphone is pulled out.
    end()
    close(microphone)
    return finish(target, at, heardMs, sound).finally(() =>
      project.main.invoke("project:drop-take", project.id, name).catch(() => {}),
    )
  })
}

/** Runs once the scene no longer plays on from `at`. One that has nothing to play yet is recorded in silence. */
function onPlaybackOver(playhead: Playhead, at: number, react: () => void): () => void {
  if (!playhead.playing()) return () => {}
  return createRoot((stop) => {
    createEffect(() => {
      const hasWrapped = playhead.time() < at - 0.05
      if (!playhead.playing() || hasWrapped) react()
    })
    return stop
  })
}

/** Adds what was said while the scene played on from `at`, a moment that was heard at `heardMs`. */
async function finish(
  { project, lane, scene }: Target,
  at: number,
  heardMs: number,
  sound: RecordedSound | undefined,
): Promise<void> {
  if (!sound) {
    notify("The microphone gave no sound, so nothing was added.", "error")
    return
  }
  const earlyS = (heardMs - sound.startMs) / 1000
  // Clips begin on frames: one that came late begins with the next one.
  const start = at + Math.ceil(Math.max(0, -earlyS) * project.picture.fps()) / project.picture.fps()
  const stored = await store(project, sound.file, earlyS + start - at)
  if (!stored) return
  try {
    const { lib, duration } = stored
    const span = { start: round(project.picture.snap(start)), end: round(start + duration) }
    // Afterwards the take itself would be in its way.
    const free = laneFor(project, lane, scene, span)
    const source = pendingAddress()
    const props = { src: lib, ...span, name: lib.slice(lib.lastIndexOf("/") + 1) }
    const result = await project.edits.write(
      [{ kind: "insert", parent: scene, tag: "audio", props, source }],
      undefined,
      "Record voice-over",
    )
    const audio = result?.ids[source]
    if (!audio || free === undefined) return
    project.view.setTracks({
      placed: placeNew(project.view.tracks().placed, [{ source: audio, asked: { audio: free } }]),
    })
    project.selection.select(audio)
    await project.timeline.view()?.showSelected()
  } catch (error) {
    notify(`The take was not saved: ${errText(error)}`, "error")
  }
}

/** Nobody can speak a take again, so it is only given up when the person says so. */
async function store({ main, id }: EditorProject, take: Blob, earlyS: number) {
  const bytes = new Uint8Array(await take.arrayBuffer())
  for (;;) {
    try {
      return await main.invoke("project:add-recording", id, bytes, earlyS)
    } catch (error) {
      const isGivenUp = await ask({
        title: "The take was not saved",
        body: errText(error),
        confirm: "Discard Take",
        cancel: "Try Again",
        danger: true,
      })
      if (isGivenUp) return undefined
    }
  }
}

/** The first lane from the asked one on that has room. Another scene's lanes say nothing. */
function laneFor(
  project: EditorProject,
  { n }: Lane,
  scene: string,
  span: { start: number; end: number },
): number | undefined {
  const timeline = project.timeline.view()
  if (!timeline || project.picture.scene()?.source !== scene) return undefined
  const view = project.view.tracks()
  return freeLane(timeline.tracks().audio, n, span, ({ id }) => !isSwitchedOn(view, id, "locked"))
}
