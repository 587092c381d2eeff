/*
 * Builds the page of one open project and sets up what has to live as long as the page does: the
 * keymap, the listener for presses, the following of the project and the recovery of takes. Which
 * columns are open and how wide they should be is shared state in the shell. The page passes these
 * wishes through fitWidths and renders the widths that come back, while each Sash writes a new
 * wish into the shell.
 */
import { createMemo, For, onCleanup, Show } from "solid-js"
import { installKeymap } from "../../commands/keys/keymap"
import { placeOf } from "../../commands/keys/press-targets"
import { panelsIn } from "../../commands/room"
import { ExportPage } from "../../export/export-page"
import { SceneFrameSize } from "../../inspector/frame-size/scene-frame-size"
import { isOffered } from "../../layout/panels"
import {
  chatOpen,
  chatWidth,
  dockMax,
  exportShown,
  leftPanel,
  programMax,
  rightOpen,
  rightTab,
  rightWidth,
  setCover,
  setRightTab,
  setRightWidth,
  setSidebarWidth,
  setSourceWidth,
  sidebarOpen,
  sidebarWidth,
  sourceWidth,
} from "../../layout/shell"
import { fitWidths, SASH } from "../../layout/widths"
import { followProject } from "../../monitor/source/follow-project"
import { SourcePanel } from "../../monitor/source/panel/source-panel"
import { sourceVisible } from "../../monitor/source/source-monitor"
import { MarkerDialog } from "../../panels/markers/marker-dialog"
import type { EditorProject } from "../../project/editor-project"
import type { Workplace } from "../../project/selection/workplace"
import { TimelinePanel } from "../../timeline/panel/timeline-panel"
import { recoverTakes } from "../../timeline/recording/take"
import { Sash } from "../../ui/sash"
import { windowWidth } from "../../ui/window-size"
import { Guarded } from "../guarded"
import { AgentDock } from "./agent-dock"
import { showBriefOnce } from "./brief"
import { keepPanelsInWindow } from "./keep-panels-in-window"
import { Middle } from "./middle"
import styles from "./project-page.module.css"
import { SideTabs } from "./side-tabs"

/** Keys are about what was pressed last, before the part that is pressed answers. */
function followPresses(workplace: Workplace): void {
  // A press where placeOf finds no place leaves the workplace as it was.
  const press = ({ target }: PointerEvent) => {
    const place = placeOf(target)
    if (place) workplace.workAt(place)
  }
  // Capturing on the window runs this before the handlers of the pressed element, and an element
  // that stops propagation can't keep the press from arriving here.
  addEventListener("pointerdown", press, { capture: true })
  // The listener is found again by function and capture flag, so both must be the same as when it
  // was added.
  onCleanup(() => removeEventListener("pointerdown", press, { capture: true }))
}

/** The open project: its picture in the middle, and the panels that work on it around. */
export function ProjectPage(props: { project: EditorProject }) {
  // Taking project out of props reads it once. The page stays with that project for its whole
  // life, and another project needs another ProjectPage.
  const { project } = props
  // What installKeymap returns is the function that undoes it, so the keys are bound now and
  // released when the page goes.
  onCleanup(installKeymap(project))
  followPresses(project.workplace)
  keepPanelsInWindow()
  followProject(project)
  showBriefOnce(project)
  // Nothing waits for the recovery, so the page is rendered while it may still be running.
  void recoverTakes(project)
  // The cover belongs to the shell and would outlast this page if it weren't cleared here.
  onCleanup(() => {
    project.playback.pause()
    setCover(null)
  })

  // Undefined both when the side bar is closed and when leftPanel() names no panel on the left. As
  // a memo it passes on changes of the panel alone, so the keyed Show below doesn't rebuild the
  // view when the same panel is found again.
  const left = createMemo(() => (sidebarOpen() ? panelsIn("left").find(({ id }) => id === leftPanel()) : undefined))
  // An open side bar isn't enough: the chosen tab must also be on offer, or the whole column is
  // left out.
  const hasRight = () => rightOpen() && isOffered("right", rightTab())
  // A column that isn't shown asks for 0. The stored widths aren't touched by the fitting, so a
  // column that was narrowed for a small window can get its own width back when there is room.
  const widths = () =>
    fitWidths(
      windowWidth(),
      {
        sidebar: left() ? sidebarWidth() : 0,
        right: hasRight() ? rightWidth() : 0,
        chat: chatOpen() ? chatWidth() : 0,
      },
      sourceVisible(project) ? sourceWidth() : 0,
    )

  // The export page is added beside the row and the timeline, which stay mounted meanwhile and
  // keep their state. On the right, a panel with keepAlive is merely hidden while another tab is
  // chosen, whereas the others are taken down and built anew. Closing the whole right side bar
  // takes down the kept ones too. The data attributes are set to "" or undefined because their
  // presence is what counts, not a value.
  return (
    <div
      class={styles.frame}
      data-program-max={programMax() ? "" : undefined}
      data-dock-max={dockMax() ? "" : undefined}
    >
      <main
        class={styles.page}
        data-program-max={programMax() ? "" : undefined}
        data-export={exportShown() ? "" : undefined}
      >
        <Show when={exportShown()}>
          <Guarded name="Export">
            <ExportPage project={project} />
          </Guarded>
        </Show>
        <div class={styles.row}>
          <Show when={left()} keyed>
            {(panel) => (
              <>
                <aside
                  class={styles.side}
                  aria-label={panel.title}
                  data-part="left"
                  data-place={panel.isApart ? "apart" : undefined}
                  style={{ width: `${widths().sidebar}px` }}
                >
                  <h2>{panel.title}</h2>
                  <Guarded name={panel.title}>
                    <panel.view project={project} />
                  </Guarded>
                </aside>
                <Sash
                  axis="x"
                  label="Width of the primary side bar"
                  size={widths().sidebar}
                  {...SASH.sidebar}
                  onResize={setSidebarWidth}
                />
              </>
            )}
          </Show>
          <Show when={sourceVisible(project)}>
            <Guarded name="The Source monitor">
              <SourcePanel project={project} width={widths().source} />
            </Guarded>
            <Sash
              axis="x"
              label="Width of the Source monitor"
              size={widths().source}
              {...SASH.source}
              onResize={setSourceWidth}
            />
          </Show>
          <Guarded name="The Program monitor" comesFirst>
            <Middle project={project} />
          </Guarded>
          <Show when={hasRight()}>
            <Sash
              axis="x"
              label="Width of the secondary side bar"
              isBehind
              size={widths().right}
              {...SASH.right}
              onResize={setRightWidth}
            />
            <aside class={styles.side} aria-label="Secondary side bar" style={{ width: `${widths().right}px` }}>
              <SideTabs active={rightTab()} pick={setRightTab} />
              <For each={panelsIn("right")}>
                {(panel) => (
                  <Show when={panel.keepAlive || rightTab() === panel.id}>
                    <section
                      class={styles.pane}
                      aria-label={panel.title}
                      data-part="right"
                      hidden={rightTab() !== panel.id}
                    >
                      <Guarded name={panel.title}>
                        <panel.view project={project} />
                      </Guarded>
                    </section>
                  </Show>
                )}
              </For>
            </aside>
          </Show>
        </div>
        <Guarded name="The timeline" comesFirst>
          <TimelinePanel project={project} />
        </Guarded>
        <SceneFrameSize picture={project.picture} edits={project.edits} />
        <MarkerDialog project={project} />
      </main>
      <AgentDock project={project} width={widths().chat} />
    </div>
  )
}
