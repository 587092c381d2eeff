/*
 * Shows the dialog for as long as `newProjectAsked` holds a start, and turns its choices into a
 * project. The signal `chosen` holds shape, size, rate and folder together: it begins with the
 * remembered choices, over which the frame of dropped footage or the format of a topic is laid.
 * The shape rules the size, so picking a shape also picks its first size. Submitting goes to
 * `startTopic` or `createProject`, which close the dialog by clearing that same signal once the
 * project exists.
 */
import { createSignal, Show } from "solid-js"
import { bridge } from "../../../host/bridge"
import { Button } from "../../ui/buttons/button"
import { Dialog } from "../../ui/dialog/dialog"
import { TextBox } from "../../ui/fields/text/text-box"
import { PathText } from "../../ui/lists/path-text"
import { Select } from "../../ui/menu/select"
import { attempt } from "../../ui/toast"
import { homePath, listing, refreshProjects } from "../projects"
import { ASPECTS, rateOptions, readRate, sizeLabel } from "./formats"
import { nameForFiles } from "./name-for-files"
import {
  createProject,
  newProjectAsked,
  type ProjectStart,
  rememberedDefaults,
  setNewProjectAsked,
  startTopic,
} from "./new-project"
import styles from "./new-project-dialog.module.css"
import { TOPIC_SHAPES, TopicFormats } from "./topic-formats"

/** Stands once in the window, above every page. */
export function NewProjectDialog() {
  // `keyed` builds the dialog anew for each start object. `NewProject` relies on this, as it takes
  // its props apart once and wouldn't notice a later change.
  return (
    <Show when={newProjectAsked()} keyed>
      {(start) => <NewProject {...start} />}
    </Show>
  )
}

/** Names a new project, and gives it its frame and its place. */
function NewProject({ files, match, topic }: ProjectStart) {
  // Another workspace may have been opened since the Projects page last showed.
  void refreshProjects()
  const before = rememberedDefaults()
  // A topic's title comes first, then a name made from the files: "/shoot/day1/A001.mov" alone
  // gives "A001".
  const [name, setName] = createSignal(topic?.topic.title ?? (files.length > 0 ? nameForFiles(files) : "Untitled"))
  // A matched film overrides the remembered shape, size and rate, but the remembered folder stays.
  // "footage" is a shape of this dialog only and isn't among ASPECTS.
  const [chosen, setChosen] = createSignal(
    match ? { ...before, aspect: "footage", w: match.w, h: match.h, rate: "footage" as const } : before,
  )
  const [isBusy, setIsBusy] = createSignal(false)
  const close = () => setNewProjectAsked(null)

  const sizes = () => {
    const { aspect } = chosen()
    // "footage" is offered only when there is a match, and its one size is the film's own frame.
    // An unknown shape falls back to the first one.
    return aspect === "footage" ? [match!] : (ASPECTS.find(({ id }) => id === aspect) ?? ASPECTS[0]!).sizes
  }
  const shapes = [
    ...(match ? [{ value: "footage", label: "Match footage" }] : []),
    ...ASPECTS.map(({ id, label }) => ({ value: id, label })),
  ]
  // Has to come after `chosen` and `sizes`, which `pickShape` uses: the function is hoisted, but
  // those constants aren't.
  if (topic) pickShape(TOPIC_SHAPES[topic.topic.format])
  // The listing may still be on its way, so the location is empty at first and fills in when it
  // arrives.
  const folder = () => chosen().parent ?? listing()?.newProjectDir ?? ""

  function pickShape(aspect: string): void {
    setChosen({ ...chosen(), aspect })
    // `sizes` reads the shape from `chosen`, so the shape is set before this. Going from 16:9 to
    // 9:16 gives 1080 × 1920 here; in the other order it would be a size of the old shape.
    const { w, h } = sizes()[0]!
    // Going back to the footage's shape also goes back to its rate. Any other shape leaves the
    // rate as it was.
    setChosen({ ...chosen(), w, h, ...(aspect === "footage" && { rate: "footage" }) })
  }

  async function pickFolder(): Promise<void> {
    // A picker that fails counts as one that was closed without a choice.
    const picked = await bridge.invoke("project:pick-location", folder()).catch(() => null)
    // The workspace's own folder is kept as undefined, not as a path, so that a remembered choice
    // follows the workspace instead of tying later projects to this folder.
    if (picked) setChosen({ ...chosen(), parent: picked === listing()?.newProjectDir ? undefined : picked })
  }

  async function create(): Promise<void> {
    // A second submit during the wait would make a second project.
    if (isBusy()) return
    setIsBusy(true)
    if (topic) await attempt(() => startTopic(topic, name(), chosen()), "Could not start the project")
    else await attempt(() => createProject(name(), chosen(), files))
    // After a failure before the project was made, the dialog is still open and can be submitted
    // again.
    setIsBusy(false)
  }

  return (
    <Dialog
      title={topic ? "New Project from Topic" : "New Project"}
      width={440}
      onClose={close}
      onSubmit={create}
      buttons={
        <>
          <Button onClick={close}>Cancel</Button>
          <Button type="submit" kind="primary" disabled={isBusy()}>
            Create
          </Button>
        </>
      }
    >
      <div class={styles.rows}>
        <span>Name</span>
        <TextBox
          label="Name"
          autofocus
          ref={(field) => queueMicrotask(() => field.select())}
          value={name()}
          onInput={({ currentTarget }) => setName(currentTarget.value)}
        />
        <Show when={topic}>
          {(start) => (
            <>
              <span class={styles.beside}>For this topic</span>
              <TopicFormats topic={start().topic} shape={chosen().aspect} onPick={pickShape} />
            </>
          )}
        </Show>
        <span>Format</span>
        <div class={styles.format}>
          <Select title="Shape" value={chosen().aspect} options={shapes} onChange={pickShape} />
          <Select
            title="Frame size"
            value={sizeLabel(chosen())}
            options={sizes().map((size) => ({ value: sizeLabel(size), label: sizeLabel(size) }))}
            onChange={(label) => {
              // The options are made from the same `sizes()` with the same labels, so the label
              // always finds its size.
              const { w, h } = sizes().find((size) => sizeLabel(size) === label)!
              setChosen({ ...chosen(), w, h })
            }}
          />
        </div>
        <Show when={match && chosen().aspect === "footage"}>
          <p>Matches {match!.name}.</p>
        </Show>
        <span>Frame rate</span>
        <Select
          title="Frame rate"
          value={String(chosen().rate)}
          options={rateOptions(match?.fps)}
          onChange={(rate) => setChosen({ ...chosen(), rate: readRate(rate) })}
        />
        <Show when={!match && chosen().rate === "footage"}>
          <p>Plays and exports at the frame rate of the footage you add, or 30 fps until there is some.</p>
        </Show>
        <span>Location</span>
        <div class={styles.place}>
          <PathText path={homePath(folder(), listing()?.home)} tip={folder()} />
          <Button onClick={pickFolder}>Choose…</Button>
        </div>
      </div>
      <Show when={files.length > 0}>
        <p class={styles.note}>
          {files.length === 1 ? "The dropped file is" : `The ${files.length} dropped files are`} added to the project's
          library.
        </p>
      </Show>
    </Dialog>
  )
}
