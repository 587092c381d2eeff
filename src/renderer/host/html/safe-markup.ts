// A composition's markup comes from project code and is laid out in a page that holds the bridge to the main process.
// Only what is known to be harmless gets there; the page's policy would stop a script a second time.

import createPurifier from "dompurify"
import { isEndlessDrawing } from "../../../shared/media/endless-drawing"

/** Markup that does nothing but show. Its content belongs to no page, so nothing in there loads or runs. */
export interface SafeMarkup {
  content: DocumentFragment
  /** The media that it shows, as the project names it. */
  sources: string[]
}

/**
 * The sanitizer of the browser itself is no choice yet: version 156 ends the page when it meets a handler that its own
 * list forgets, such as `ontransitionrun`.
 */
const purifier = createPurifier(window)

const RULES = {
  // Parts of drawings that are safe as long as they name nothing outside, which the hook below sees to.
  ADD_TAGS: ["use", "animate", "set", "foreignObject"],
  ADD_ATTR: ["from", "to"],
  HTML_INTEGRATION_POINTS: { foreignobject: true },
  FORBID_TAGS: ["script", "iframe", "frame", "object", "embed", "link", "meta", "base", "form", "template", "audio"],
  // The last would have pictures outside the window never load.
  FORBID_ATTR: ["srcdoc", "srcset", "poster", "autoplay", "autofocus", "action", "formaction", "loading"],
  // These two guard markup that is written out and read again. Here the cleaned elements themselves are used, in a
  // shadow root, and a style may well hold a "<".
  SAFE_FOR_XML: false,
  SANITIZE_DOM: false,
  FORCE_BODY: true,
  RETURN_DOM_FRAGMENT: true as const,
}

purifier.addHook("uponSanitizeAttribute", (element, attribute) => {
  const { attrName, attrValue } = attribute
  const isLink = attrName === "href" || attrName === "xlink:href"
  // Media is named in the project's ways, as in "shared:logo.png"; the name never gets into a page.
  if (attrName === "src" || (isLink && element.localName === "image")) attribute.forceKeepAttr = true
  if (isLink && element.localName === "use" && !attrValue.startsWith("#")) attribute.keepAttr = false
})

export function cleanMarkup(text: string): SafeMarkup {
  // There is none for a set of frames.
  const content = purifier.sanitize(text, RULES) ?? document.createDocumentFragment()
  for (const style of content.querySelectorAll("style")) dropImports(style)
  dropEndless(content)
  const sources = [...shownMedia(content)].map(([element, name]) => element.getAttribute(name) ?? "")
  return { content, sources: [...new Set(sources.filter(isToBeFound))] }
}

/** Drawings that would hang the page stay without the parts that they show again and again. */
function dropEndless(content: DocumentFragment): void {
  const uses = content.querySelectorAll("use")
  if (uses.length === 0) return
  const text = Array.from(content.children, (element) => element.outerHTML).join("")
  if (isEndlessDrawing(text)) for (const use of uses) use.remove()
}

/** A copy that loads each source from its address, and none that has no address. */
export function withAddresses({ content }: SafeMarkup, addresses: ReadonlyMap<string, string>): DocumentFragment {
  const copy = content.cloneNode(true) as DocumentFragment
  for (const [element, name] of shownMedia(copy)) {
    const source = element.getAttribute(name) ?? ""
    const address = isInline(source) ? source : addresses.get(source)
    if (address) element.setAttribute(name, address)
    else element.removeAttribute(name)
  }
  return copy
}

/** The elements that show media, and the attribute that names it. */
function* shownMedia(content: ParentNode): Generator<[element: Element, attribute: string]> {
  for (const element of content.querySelectorAll("[src]")) yield [element, "src"]
  for (const element of content.querySelectorAll("image")) {
    yield [element, element.hasAttribute("href") ? "href" : "xlink:href"]
  }
}

const isInline = (source: string) => /^(data|blob):/i.test(source)

/** The app's own pages have plain web addresses, too, so media comes from none of these. */
const isToBeFound = (source: string) => source !== "" && !isInline(source) && !/^http:/i.test(source)

/** Imported sheets are the one thing that styles could still fetch from the app itself. */
function dropImports(style: Element): void {
  const sheet = new CSSStyleSheet()
  // This way of reading a sheet leaves its imports out.
  sheet.replaceSync(style.textContent)
  style.textContent = [...sheet.cssRules].map(({ cssText }) => cssText).join("\n")
}
