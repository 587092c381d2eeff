/*
 * Turns a text file into a window's options: the text is read, escaped, set in a small page and
 * packed whole into the window's address. If the file can't be read, the promise rejects and there
 * are no options.
 */
import { readFile } from "node:fs/promises"
import { escapeMarkup } from "../../shared/text/escape-markup"
import type { WindowOptions } from "../../shell/shell"

const TITLE = "Third-Party Notices"

/** The window that shows the licences of what the app ships: plain text, no scripts. */
export async function noticesWindow(file: string): Promise<WindowOptions> {
  const page = noticesPage(await readFile(file, "utf8"))
  // Unencoded, the first `#`, already there in the page's colours, would end the address's
  // content.
  return {
    address: `data:text/html;charset=utf-8,${encodeURIComponent(page)}`,
    title: TITLE,
    width: 820,
    height: 760,
    minWidth: 480,
    minHeight: 320,
    background: "#1e1e1e",
    document: true,
  }
}

function noticesPage(text: string): string {
  return `<!doctype html><meta charset="utf-8"><title>${TITLE}</title>
<body style="margin: 0; background: #1e1e1e; color: #e6e6e6">
<pre style="margin: 24px; font: 12px/1.5 ui-monospace, monospace; white-space: pre-wrap">${escapeMarkup(text)}</pre>`
}
