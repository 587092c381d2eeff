import { type Accessor, createMemo, createSignal } from "solid-js"
import { isRecord } from "../../../../shared/is-record"
import { type Edit, LOCAL_STATE_ATTRS } from "../../../../shared/source/edits"
import type { LaneState, TracksView } from "../../lanes/tracks"
import type { Main } from "../main"
import type { Picture } from "../picture/picture"
import { numbersIn } from "../picture/successors"

type ViewProps = Record<string, unknown>

/** How the editor shows elements, by their address. It lies beside the project, never in its source. */
export type ProjectView = Record<string, ViewProps>

/** How the editor shows the project's elements: kept beside the project, and no part of its history. */
export interface ViewState {
  elements: Accessor<ProjectView>
  /** Shows a change that is not to be kept, such as each step of a drag. */
  stage(source: string, props: ViewProps): void
  /** Shows a change and keeps it; a null takes a prop away. */
  save(source: string, props: ViewProps): void
  /** How the current scene's lanes look and where its clips were put. */
  tracks: Accessor<TracksView>
  setTracks(patch: TracksView): void
  /** Shows a change of the lanes and gives them whole, for a batch that carries them along with its edits. */
  stageTracks(patch: TracksView): TracksView
  laneState(lane: string): LaneState
  /** Changes what is set of a lane; undefined takes a setting away. */
  setLane(lane: string, patch: LaneState): void
}

export function createViewState(id: string, main: Main, { scene }: Pick<Picture, "scene">) {
  const [elements, setElements] = createSignal<ProjectView>({})
  /** What was saved since the newest build was asked for: it may come without it. */
  let saved: ProjectView = {}

  function stage(source: string, props: ViewProps): void {
    setElements((shown) => withProps(shown, source, props))
  }

  function save(source: string, props: ViewProps): void {
    stage(source, props)
    saved = withProps(saved, source, props)
    main.invoke("project:view-set", id, source, props).catch(() => {})
  }

  /** Of one scene's lanes only, so that nothing else of the view wakes who shows them. */
  const written = createMemo(() => elements()[scene()?.source ?? ""]?.tracks)
  const tracks = createMemo((): TracksView => {
    const now = written()
    if (!isRecord(now)) return {}
    const { links }: TracksView = now
    const shown = links && scene()
    if (!shown) return now
    const current = numbersIn(shown)
    return { ...now, links: links.map((group) => group.map(current)) }
  })

  function setTracks(patch: TracksView): void {
    const source = scene()?.source
    if (source) save(source, { tracks: { ...tracks(), ...patch } })
  }

  const laneStates = (): Record<string, LaneState> => {
    const { lanes } = tracks()
    return isRecord(lanes) ? (lanes as Record<string, LaneState>) : {}
  }

  function laneState(lane: string): LaneState {
    const state = laneStates()[lane]
    return isRecord(state) ? state : {}
  }

  return {
    elements,
    stage,
    save,
    tracks,
    setTracks,
    stageTracks(patch: TracksView): TracksView {
      const whole = { ...tracks(), ...patch }
      const source = scene()?.source
      if (source) stage(source, { tracks: whole })
      return whole
    },
    laneState,
    setLane(lane: string, patch: LaneState): void {
      const { [lane]: _, ...others } = laneStates()
      const state = Object.entries({ ...laneState(lane), ...patch }).filter(([, value]) => value != null)
      setTracks({ lanes: state.length > 0 ? { ...others, [lane]: Object.fromEntries(state) } : others })
    },

    /** A build is asked for: what is saved from now on goes over the view that comes with it. */
    expectView(): void {
      saved = {}
    },
    receiveView(delivered: ProjectView = {}): void {
      setElements(Object.entries(saved).reduce((shown, [source, props]) => withProps(shown, source, props), delivered))
    },
    /** A batch of edits can carry view state of its own. */
    savedWith(edits: readonly Edit[]): void {
      for (const edit of edits) {
        if (edit.kind !== "set") continue
        const own = Object.entries(edit.props ?? {}).filter(([name]) => LOCAL_STATE_ATTRS.includes(name))
        if (own.length > 0) saved = withProps(saved, edit.source, Object.fromEntries(own))
      }
    },
  }
}

function withProps(view: ProjectView, source: string, props: ViewProps): ProjectView {
  return { ...view, [source]: { ...view[source], ...props } }
}
