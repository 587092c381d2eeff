/*
 * Offers the ways to a first project: research for a topic, a new project, an existing folder, or
 * footage, with the examples below. Each tile only starts its flow, and the work is done by the
 * functions it calls. For footage, a click asks the host for files and gives its answer to
 * `newProjectFromFiles`, with `attempt` around both steps so that a failure in either is handled
 * in one place.
 */
import type { JSX } from "solid-js"
import { bridge } from "../../../host/bridge"
import { openResearch } from "../../chat/open-research"
import { Icon, type IconName } from "../../ui/icon"
import { attempt } from "../../ui/toast"
import { openFolder } from "../list/project-changes"
import { askNewProject, newProjectFromFiles } from "../new-project/new-project"
import { Examples } from "./examples"
import styles from "./first-run.module.css"

/** What a workspace without projects shows: the ways to its first one. */
export function FirstRun() {
  // `openResearch` is called through an arrow because it takes options, and the click event would
  // otherwise arrive in their place. `pickFootage` and `Way` are constants declared further down;
  // that works because they are read when the component renders, after the module has loaded.
  return (
    <section class={styles.start}>
      <button type="button" class={styles.research} onClick={() => openResearch()}>
        <Icon name="telescope" size={24} />
        <span>
          <b>Not sure what to make next?</b>
          Research finds video topics that fit this workspace, from your channel, similar channels, Reddit, Hacker News,
          X and the web, while you watch it work in a chat.
        </span>
        <u>Research Topics</u>
      </button>
      <h2>Start an edit</h2>
      <p>
        Make a new project, open a folder you already edit in, or drop footage anywhere on this page to start with it.
      </p>
      <div class={styles.ways}>
        <button type="button" onClick={askNewProject}>
          <Way icon="plus" title="New Project">
            Choose the frame size, frame rate and where it is saved.
          </Way>
        </button>
        <button type="button" onClick={openFolder}>
          <Way icon="folderOpen" title="Open Folder">
            Edit a project folder you already have, or make any folder one.
          </Way>
        </button>
        <button type="button" class={styles.drop} onClick={pickFootage}>
          <Way icon="import" title="Drop footage here">
            Clips, music and pictures become a new project, sized to match the first clip.
          </Way>
        </button>
      </div>
      <Examples />
    </section>
  )
}

/** Who has nothing to drop at hand looks for it. */
const pickFootage = () => attempt(async () => newProjectFromFiles(await bridge.invoke("project:pick-files")))

/**
 * Returns a fragment, so the icon, title and text become direct children of the button around
 * them.
 */
const Way = (props: { icon: IconName; title: string; children: JSX.Element }) => (
  <>
    <Icon name={props.icon} size={24} />
    <b>{props.title}</b>
    <span>{props.children}</span>
  </>
)
