/*
 * Shows the project's files as a tree that works by mouse and by keyboard. createFiles holds what
 * is open and listed; the panel hands its rows to LongList, and both clicks and key presses come
 * back through files.pick, which opens a file or turns a folder over. When a file is revealed, the
 * panel scrolls to it with the function that LongList gives through its ref.
 */
import { createEffect, on, Show } from "solid-js"
import type { EditorProject } from "../../project/editor-project"
import { IconButton } from "../../ui/buttons/button"
import { Icon } from "../../ui/icon"
import { HeadActions } from "../../ui/lists/head-actions"
import { LongList } from "../../ui/lists/long-list"
import { walkRows } from "../../ui/lists/walk-rows"
import { fileIcon } from "./file-kinds"
import type { FileRow } from "./file-tree"
import { createFiles, type Files } from "./files"
import styles from "./files-panel.module.css"

/**
 * The list is told this height and each Row sets it on its element, so both have to take it from
 * here.
 */
const ROW_PX = 22

/** Every file of the project's folder; a click opens it beside Program. */
export function FilesPanel(props: { project: EditorProject }) {
  const files = createFiles(props.project)
  let scrollTo: ((row: number) => void) | undefined

  createEffect(
    on(files.revealed, (path) => {
      // While nothing is revealed the path is undefined, no row matches, and the -1 keeps the list
      // where it is.
      const row = files.rows().findIndex((row) => row.path === path)
      // The rows that were just opened have to stand first.
      if (row >= 0) requestAnimationFrame(() => scrollTo?.(row))
    }),
  )

  function press(event: KeyboardEvent, list: HTMLElement): void {
    // Row puts its path on its element as data-path, which is how a key press finds the row it
    // belongs to.
    const row = files.rows().find(({ path }) => path === (event.target as HTMLElement).dataset.path)
    if (walkRows(event, list) || !row) return
    // pick turns a folder over whichever way it stands, so ArrowLeft may reach it only for an open
    // folder and ArrowRight only for a closed one.
    const isFolding = row.isFolder && event.key === (files.isOpen(row) ? "ArrowLeft" : "ArrowRight")
    if (!isFolding && event.key !== "Enter" && event.key !== " ") return
    // Keeps Space from scrolling the list, too.
    event.preventDefault()
    event.stopPropagation()
    files.pick(row)
  }

  return (
    <>
      <HeadActions>
        <IconButton
          icon="collapseAll"
          iconSize={15}
          label="Collapse folders"
          tip="Collapse Folders in Explorer"
          disabled={!files.hasOpenFolder()}
          onClick={files.collapse}
        />
        <IconButton icon="folderOpen" iconSize={15} label="Open project folder" onClick={files.openFolder} />
      </HeadActions>
      <div class={styles.files}>
        <LongList
          ref={(scroll) => (scrollTo = scroll)}
          label="Files"
          role="tree"
          rows={files.rows()}
          keyOf={({ path, isFolder }) => `${path}${isFolder ? "/" : ""}`}
          rowPx={ROW_PX}
          onKeyDown={press}
          footer={
            <Show when={files.isTruncated()}>
              <p class={styles.hint}>Some files are not listed: the folder is too large to show in full.</p>
            </Show>
          }
        >
          {(row) => <Row row={row()} files={files} />}
        </LongList>
      </div>
    </>
  )
}

/**
 * The row is taken apart once, when the element is made. What can change later, whether it is open
 * or current, is asked of files inside the JSX and so stays up to date.
 */
function Row({ row, files }: { row: FileRow; files: Files }) {
  const { name, path, depth, isFolder } = row
  const icon = () => (isFolder ? (files.isOpen(row) ? "chevronDown" : "chevronRight") : fileIcon(name))
  return (
    <div
      role="treeitem"
      tabIndex={-1}
      aria-level={depth + 1}
      aria-expanded={isFolder ? files.isOpen(row) : undefined}
      aria-selected={files.isCurrent(row)}
      data-path={path}
      data-tip={path}
      class={styles.row}
      style={{ height: `${ROW_PX}px`, "padding-left": `${8 + 8 * depth}px` }}
      on:click={() => files.pick(row)}
    >
      <Icon name={icon()} />
      <span>{name}</span>
    </div>
  )
}
