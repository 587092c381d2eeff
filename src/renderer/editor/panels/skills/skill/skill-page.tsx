import { createSignal, For, type JSX, Show } from "solid-js"
import { mediaUrl } from "../../../../host/media-url"
import { droppedPaths, hasFiles } from "../../../actions/library/drop-files"
import { askAgent } from "../../../chat/session/agent-request"
import { openProject } from "../../../project/open-project"
import { Button, IconButton } from "../../../ui/buttons/button"
import { ask } from "../../../ui/dialog/ask"
import { Checkbox } from "../../../ui/fields/checkbox"
import type { MenuEntry } from "../../../ui/menu/entries"
import { MenuButton } from "../../../ui/menu/menu-button"
import { attempt } from "../../../ui/toast"
import { hiddenBy, isReadOnly, OWN_SCOPES, scopePhrase, scopeTitle } from "../scopes"
import type { Skill, Skills } from "../skills"
import { blurb, exampleTitle, size } from "../texts"
import { studyRequest } from "./agent-requests"
import { FileRow } from "./file-row"
import { LinkField } from "./link-field"
import { type Example, type Motion, mediaKind, type Reference, type SkillFile, sortFiles } from "./skill-files"
import styles from "./skill-page.module.css"
import { type Viewed, Viewer } from "./viewer"

const nameOf = (path: string) => path.slice(path.lastIndexOf("/") + 1)

/** One skill: whose it is, and all that it holds. */
export function SkillPage(props: { skill: Skill; skills: Skills }) {
  const { skill, skills } = props
  const { name, scope } = skill
  const { main } = skills.project
  const { references, motion, examples, other, bytes } = sortFiles(skill.files)
  const isOwn = !isReadOnly(scope)
  const row = () => skills.rows()?.find((row) => row.name === name)
  const [viewed, setViewed] = createSignal<Viewed>()
  const [isLinking, setLinking] = createSignal(false)

  const fullPath = (path: string) => `${skill.dir}/${path}`
  const view = (title: string, ...paths: string[]) =>
    setViewed({ title, kind: mediaKind(paths[0]!)!, paths: paths.map(fullPath) })
  const change = (doing: string, ...operations: object[]) =>
    skills.change(
      doing,
      operations.map((operation) => ({ name, ...operation })),
    )

  const addFiles = (sources: readonly string[]) =>
    sources.length > 0 &&
    change("Adding references…", ...sources.map((source) => ({ action: "add_reference", source })))
  const pickFiles = () => attempt(async () => addFiles(await main.invoke("project:pick-files")))

  async function remove(what: string, paths: readonly (string | undefined)[]): Promise<void> {
    const files = paths.filter((path) => path !== undefined)
    const isSure = await ask({ title: `Remove ${what} from ${name}?`, confirm: "Remove", danger: true })
    if (isSure) await change("Removing…", ...files.map((filePath) => ({ action: "remove_file", filePath })))
  }

  const removal = (what: string, ...paths: readonly (string | undefined)[]): MenuEntry[] =>
    isOwn ? [{ separator: true }, { label: "Remove...", run: () => void remove(what, paths) }] : []

  async function removeSkill(): Promise<void> {
    const isSure = await ask({
      title: `Delete the skill ${name}?`,
      body: `Agents forget it in ${scopePhrase(scope, skills.workspace())}. Its folder is kept in skills-archive.`,
      confirm: "Delete",
      danger: true,
    })
    if (isSure) await skills.remove(skill)
  }

  const menu = (): MenuEntry[] => [
    ...(isOwn
      ? [
          {
            label: "Applies To",
            items: OWN_SCOPES.map((to) => ({
              label: scopeTitle(to, skills.workspace()),
              checked: to === scope,
              run: () => void (to !== scope && skills.move(skill, to)),
            })),
          },
        ]
      : [{ label: "Copy to My Skills", run: () => void skills.copy(name) }]),
    { label: "Show in Folder", run: () => void attempt(() => main.invoke("app:show-item", skill.path)) },
    ...(isOwn ? [{ separator: true as const }, { label: "Delete...", run: () => void removeSkill() }] : []),
  ]

  return (
    <div
      class={styles.page}
      on:dragover={(event) => isOwn && hasFiles(event) && event.preventDefault()}
      on:drop={async (event) => {
        if (!isOwn || !hasFiles(event)) return
        event.preventDefault()
        event.stopPropagation()
        await addFiles(await droppedPaths(event))
      }}
    >
      <header>
        <IconButton icon="chevronLeft" label="Back to Skills" onClick={() => skills.show("list")} />
        <h3 data-tip={name}>{name}</h3>
        <MenuButton icon="more" iconSize={15} title="More Skill Actions" atEnd items={menu} />
      </header>
      <div class={styles.about}>
        <p>{blurb(row()?.description ?? "")}</p>
        <small>{sentence(scopePhrase(scope, skills.workspace()))}</small>
        <Show when={hiddenBy(row() ?? {}, skills.workspace())}>{(what) => <small>{what()}</small>}</Show>
        <Checkbox checked={skills.isUsed(name)} onChange={(isOn) => void skills.use(name, isOn)}>
          Use in This Project
        </Checkbox>
        <div class={styles.buttons}>
          <Button onClick={() => skills.open(name)}>{isOwn ? "Edit Text" : "Read Text"}</Button>
          <Show when={!isOwn}>
            <Button
              kind="primary"
              tip="Change your copy; it counts in place of this one"
              onClick={() => skills.copy(name)}
            >
              Copy to My Skills
            </Button>
          </Show>
        </div>
      </div>

      <Show when={isOwn || references.length > 0}>
        <Section
          title="References"
          actions={
            isOwn && (
              <>
                <IconButton
                  icon="link"
                  iconSize={15}
                  label="Add a video by its link"
                  onClick={() => setLinking(true)}
                />
                <IconButton icon="plus" iconSize={15} label="Add files" onClick={pickFiles} />
              </>
            )
          }
        >
          <Show when={isLinking()}>
            <LinkField
              cancel={() => setLinking(false)}
              add={(source) => {
                setLinking(false)
                void change("Downloading the video…", { action: "add_reference", source })
              }}
            />
          </Show>
          <For
            each={references}
            fallback={<p class={styles.hint}>Drop videos here whose style agents shall follow.</p>}
          >
            {(reference) => <ReferenceRow {...reference} />}
          </For>
          <Show when={isOwn && references.some(({ kind }) => kind === "video")}>
            <StudyButtons />
          </Show>
        </Section>
      </Show>

      <Show when={motion.length > 0}>
        <Section title="Motion">
          <For each={motion}>{(one) => <MotionRow {...one} />}</For>
        </Section>
      </Show>

      <Show when={examples.length > 0}>
        <Section title="Examples">
          <For each={examples}>{(example) => <ExampleRow {...example} />}</For>
        </Section>
      </Show>

      <Show when={other.length > 0}>
        <Section title="Files">
          <For each={other}>{(file) => <OtherRow {...file} />}</For>
        </Section>
      </Show>
      <Show when={skill.files.length > 0}>
        <footer>
          {skill.files.length} {skill.files.length === 1 ? "file" : "files"} · {size(bytes)}
        </footer>
      </Show>

      <Show when={viewed()} keyed>
        {(item) => <Viewer item={item} close={() => setViewed(undefined)} />}
      </Show>
    </div>
  )

  /** Agents can't watch videos: each is measured first, and then its style can be written. */
  function StudyButtons() {
    const unstudied = references.filter(({ kind, notes }) => kind === "video" && !notes)
    const study = () =>
      change("Studying the references…", ...unstudied.map(({ path }) => ({ action: "study_reference", file: path })))
    return (
      <div class={styles.buttons}>
        <Show
          when={unstudied.length > 0}
          fallback={
            <Button
              icon="sparkle"
              tip="An agent writes the skill's text from what the study found. The request goes into a new chat, for you to send."
              onClick={() => askAgent(skills.project.id, studyRequest(name, scope))}
            >
              Write Style…
            </Button>
          }
        >
          <Button
            tip="Measures cuts, movement and loudness, for agents to read"
            disabled={skills.busy() !== undefined}
            onClick={study}
          >
            Study {unstudied.length === 1 ? "1 Video" : `${unstudied.length} Videos`}
          </Button>
        </Show>
      </div>
    )
  }

  function ReferenceRow({ path, kind, notes, overview, strips, bytes }: Reference) {
    const title = nameOf(path)
    const frames = [...(overview ? [overview] : []), ...strips]
    return (
      <FileRow
        title={title}
        detail={`${notes ? "Studied · " : ""}${size(bytes)}`}
        icon={kind === "audio" ? "audio" : "fileMedia"}
        picture={kind !== "audio" && <Thumb path={path} isVideo={kind === "video"} />}
        open={() => view(title, path)}
        menu={() => [
          { label: "Frames", disabled: frames.length === 0, run: () => void view(title, ...frames) },
          { label: "Notes", disabled: !notes, run: () => skills.open(name, notes) },
          ...removal(title, path, notes, ...frames),
        ]}
      />
    )
  }

  function MotionRow({ path, name: title, frames }: Motion) {
    const [first] = frames
    const openText = () => skills.open(name, path)
    return (
      <FileRow
        title={title}
        icon="fileCode"
        picture={first && <Thumb path={first} />}
        open={() => (first ? view(title, ...frames) : openText())}
        menu={() => [{ label: "Open Markup", run: openText }, ...removal(title, path, ...frames)]}
      />
    )
  }

  function ExampleRow({ slug, poster, video, files, bytes }: Example) {
    const title = exampleTitle(slug)
    const openCopy = () =>
      void attempt(async () => {
        const { id } = await main.invoke("skills:open-example", skills.project.id, name, slug)
        await openProject(id)
      }, "Could not open the example")
    return (
      <FileRow
        title={title}
        detail={`${files} files · ${size(bytes)}`}
        icon="video"
        picture={poster && <Thumb path={poster} />}
        open={() => (video ? view(title, video) : openCopy())}
        menu={() => [
          { label: "Open a Copy as Project", run: openCopy },
          ...removal(
            title,
            ...skill.files.map(({ path }) => path).filter((path) => path.startsWith(`examples/${slug}/`)),
          ),
        ]}
      />
    )
  }

  function OtherRow({ path, bytes }: SkillFile) {
    return (
      <FileRow
        title={path}
        icon={mediaKind(path) ? "fileMedia" : "file"}
        detail={size(bytes)}
        open={() => (mediaKind(path) ? view(nameOf(path), path) : skills.open(name, path))}
        menu={isOwn ? () => removal(nameOf(path), path).slice(1) : undefined}
      />
    )
  }

  function Thumb(props: { path: string; isVideo?: boolean }) {
    const address = mediaUrl(fullPath(props.path))
    // The first frame of many videos is black.
    return props.isVideo ? (
      <video src={`${address}#t=1`} preload="metadata" muted />
    ) : (
      <img src={address} alt="" loading="lazy" />
    )
  }
}

const sentence = (phrase: string) =>
  `For ${phrase}`.replace(/^For (installed|built)/, (_all, word) => `I${word.slice(1)}`)

function Section(props: { title: string; actions?: JSX.Element; children: JSX.Element }) {
  return (
    <section aria-label={props.title}>
      <h4>
        {props.title}
        <span>{props.actions}</span>
      </h4>
      {props.children}
    </section>
  )
}
