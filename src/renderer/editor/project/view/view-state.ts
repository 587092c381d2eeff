import { createSignal } from "solid-js"
import { isRecord } from "../../../../shared/is-record"
import { type Edit, LOCAL_STATE_ATTRS } from "../../../../shared/source/edits"
import type { Main } from "../main"
import type { Picture } from "../picture/picture"

type ViewProps = Record<string, unknown>

/** How the editor shows elements, by their address. It lies beside the project, never in its source. */
export type ProjectView = Record<string, ViewProps>

export type ViewState = ReturnType<typeof createViewState>

export function createViewState(id: string, main: Main, { scene }: Pick<Picture, "scene">) {
  const [view, setView] = createSignal<ProjectView>({})
  /** What was saved since the newest build was asked for: it may come without it. */
  let saved: ProjectView = {}

  /** Shows a change that is not to be kept, such as each step of a drag. */
  function stageView(source: string, props: ViewProps): void {
    setView((shown) => withProps(shown, source, props))
  }

  /** Shows a change and keeps it; a null takes a prop away. */
  function saveView(source: string, props: ViewProps): void {
    stageView(source, props)
    saved = withProps(saved, source, props)
    main.invoke("project:view-set", id, source, props).catch(() => {})
  }

  /** How the current scene's lanes look and where its clips were put. */
  function tracksView(): ViewProps {
    const tracks = view()[scene()?.source ?? ""]?.tracks
    return isRecord(tracks) ? tracks : {}
  }

  function setTracks(patch: ViewProps): void {
    const source = scene()?.source
    if (source) saveView(source, { tracks: { ...tracksView(), ...patch } })
  }

  const laneStates = (): Record<string, unknown> => {
    const { lanes } = tracksView()
    return isRecord(lanes) ? lanes : {}
  }

  function laneState(lane: string): ViewProps {
    const state = laneStates()[lane]
    return isRecord(state) ? state : {}
  }

  return {
    view,
    stageView,
    saveView,
    tracksView,
    setTracks,
    /** Shows a change of the lanes and gives them whole, for a batch that carries them along with its edits. */
    stageTracks(patch: ViewProps): ViewProps {
      const tracks = { ...tracksView(), ...patch }
      const source = scene()?.source
      if (source) stageView(source, { tracks })
      return tracks
    },
    laneState,
    /** Changes what is set of a lane; undefined takes a setting away. */
    setLane(lane: string, patch: ViewProps): void {
      const { [lane]: _, ...others } = laneStates()
      const state = Object.entries({ ...laneState(lane), ...patch }).filter(([, value]) => value != null)
      setTracks({ lanes: state.length > 0 ? { ...others, [lane]: Object.fromEntries(state) } : others })
    },

    /** A build is asked for: what is saved from now on goes over the view that comes with it. */
    expectView(): void {
      saved = {}
    },
    receiveView(delivered: ProjectView = {}): void {
      setView(Object.entries(saved).reduce((shown, [source, props]) => withProps(shown, source, props), delivered))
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
