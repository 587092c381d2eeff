import { createMemo, For, type JSX } from "solid-js"
import { bridge } from "../../../host/bridge"
import { type Block, type Part, parseMarkdown } from "./blocks"
import { CodeBlock } from "./code-block"
import { type Inline, safeHref } from "./inline"
import styles from "./markdown.module.css"

/** The project's files, which a message can lead to. */
export interface MarkdownLinks {
  isFile(path: string): boolean
  openFile?: (path: string) => void
}

/** An agent's message, drawn from its own elements: no markup of it reaches the page. */
export function Markdown(props: { text: string; links?: MarkdownLinks }) {
  // A block that reads as before stays drawn, with what is selected in it.
  const parts = createMemo<readonly Part[]>(
    (last) => parseMarkdown(props.text).map((part, i) => (last[i]?.raw === part.raw ? last[i] : part)),
    [],
  )
  return (
    <div class={styles.markdown}>
      <For each={parts()}>{({ block }) => drawBlock(block, props.links)}</For>
    </div>
  )
}

/** The browser goes by the first letter of what has no direction of its own, so a list or quote leaves that to itself. */
function drawBlock(block: Block, links: MarkdownLinks | undefined, isInner = false): JSX.Element {
  const dir = isInner ? undefined : "auto"
  const words = (pieces: readonly Inline[]) => pieces.map((piece) => drawInline(piece, links))
  const blocks = (inner: readonly Block[]) => inner.map((one) => drawBlock(one, links, true))
  switch (block.tag) {
    case "p":
      return <p dir={dir}>{words(block.c)}</p>
    case "h":
      // The panel's own title ranks above all of them.
      if (block.level === 1) return <h3 dir={dir}>{words(block.c)}</h3>
      return block.level === 2 ? <h4 dir={dir}>{words(block.c)}</h4> : <h5 dir={dir}>{words(block.c)}</h5>
    case "code":
      return <CodeBlock code={block} />
    case "list": {
      const items = block.items.map((item) => <li>{blocks(item)}</li>)
      return block.ordered ? (
        <ol dir={dir} start={block.start}>
          {items}
        </ol>
      ) : (
        <ul dir={dir}>{items}</ul>
      )
    }
    case "quote":
      return <blockquote dir={dir}>{blocks(block.c)}</blockquote>
    case "hr":
      return <hr />
    case "table":
      return (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it.
        <section class={styles.table} aria-label="Table" tabIndex={0}>
          <table dir={dir}>
            <thead>
              <tr>
                {block.head.map((cell, column) => (
                  <th style={{ "text-align": block.align[column] }}>{words(cell)}</th>
                ))}
              </tr>
            </thead>
            <tbody>
              {block.rows.map((row) => (
                <tr>
                  {row.map((cell, column) => (
                    <td style={{ "text-align": block.align[column] }}>{words(cell)}</td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
        </section>
      )
  }
}

function drawInline(piece: Inline, links: MarkdownLinks | undefined): JSX.Element {
  const words = (pieces: readonly Inline[]) => pieces.map((one) => drawInline(one, links))
  switch (piece.tag) {
    case "text":
      return piece.v
    case "br":
      return <br />
    case "code":
      return <Code text={piece.v} links={links} />
    case "strong":
      return <strong>{words(piece.c)}</strong>
    case "em":
      return <em>{words(piece.c)}</em>
    case "del":
      return <del>{words(piece.c)}</del>
    case "link": {
      const href = safeHref(piece.href)
      return href ? <WebLink href={href}>{words(piece.c)}</WebLink> : words(piece.c)
    }
  }
}

/** The name of a file of the project leads to it, also once the file is there. */
function Code(props: { text: string; links: MarkdownLinks | undefined }) {
  const path = props.text.replace(/^\.\//, "")
  const opens = () => props.links?.openFile && props.links.isFile(path)
  return (
    <>
      {opens() ? (
        <button
          type="button"
          class={styles.file}
          data-tip={`Open ${path}`}
          onClick={() => props.links!.openFile!(path)}
        >
          <code>{props.text}</code>
        </button>
      ) : (
        <code>{props.text}</code>
      )}
    </>
  )
}

/** Opens in the system's browser, whichever way it is pressed. */
function WebLink(props: { href: string; children: JSX.Element }) {
  function open(event: MouseEvent): void {
    event.preventDefault()
    if (event.button <= 1) void bridge.invoke("app:open-external", props.href).catch(() => {})
  }
  return (
    <a href={props.href} data-tip={props.href} draggable={false} on:click={open} on:auxclick={open}>
      {props.children}
    </a>
  )
}
