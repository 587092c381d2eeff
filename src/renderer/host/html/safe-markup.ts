// A composition's markup comes from project code and is laid out in a page that holds the bridge to the main process.
// The browser's own sanitizer takes out all that could run there; the page's policy would stop it a second time.

/** Markup that does nothing but show. Its content belongs to no page, so nothing in there loads or runs. */
export interface SafeMarkup {
  content: DocumentFragment
  /** The media that it shows, as the project names it. */
  sources: string[]
}

const SVG = "http://www.w3.org/2000/svg"

/** Scripts, frames, plugins, event handlers and script addresses go in any case; these go, too. */
const SANITIZER = new Sanitizer({
  removeElements: ["base", "link", "meta", "template", "audio"],
  replaceWithChildrenElements: ["form"],
  removeAttributes: ["srcdoc", "srcset", "poster", "autoplay", "autofocus"],
  comments: false,
})

export function cleanMarkup(text: string): SafeMarkup {
  const { body } = document.implementation.createHTMLDocument()
  body.setHTML(withUsesRenamed(text), { sanitizer: SANITIZER })
  bringUsesBack(body)
  for (const style of body.querySelectorAll("style")) dropImports(style)
  const content = body.ownerDocument.createDocumentFragment()
  content.append(...body.childNodes)
  const sources = [...shownMedia(content)].map(([element, name]) => element.getAttribute(name) ?? "")
  return { content, sources: [...new Set(sources.filter(isToBeFound))] }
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

// The sanitizer drops every `<use>`, since one can bring in another document. Those that repeat a part of their own
// drawing are harmless, so they pass it under another name.

const USE = "repeated-part"

const withUsesRenamed = (text: string) => text.replace(/<(\/?)use(?=[\s/>])/gi, `<$1${USE}`)

function bringUsesBack(body: Element): void {
  for (const renamed of body.querySelectorAll(USE)) {
    const use = document.createElementNS(SVG, "use")
    for (const { name, value } of [...renamed.attributes]) use.setAttribute(name, value)
    const target = use.getAttribute("href") ?? use.getAttribute("xlink:href")
    use.removeAttribute("xlink:href")
    if (target?.startsWith("#")) use.setAttribute("href", target)
    else use.removeAttribute("href")
    renamed.replaceWith(use)
  }
}

/** Imported sheets are the one thing that styles could still fetch from the app itself. */
function dropImports(style: Element): void {
  const sheet = new CSSStyleSheet()
  // This way of reading a sheet leaves its imports out.
  sheet.replaceSync(style.textContent)
  style.textContent = [...sheet.cssRules].map(({ cssText }) => cssText).join("\n")
}
