import { writableInXml } from "../../../shared/text/escape-markup"
import type { Sheet } from "./sheet"

/**
 * Has the browser draw markup as a picture, for where a canvas can't paint live elements. It loads nothing, so all media
 * must stand in the markup itself.
 */
export async function svgSnapshot(
  content: DocumentFragment,
  { width, height, scale }: Pick<Sheet, "width" | "height" | "scale">,
): Promise<HTMLImageElement | undefined> {
  const page = content.ownerDocument.createElement("div")
  page.style.cssText = `display: block; width: ${width}px; height: ${height}px; overflow: hidden; font-family: Inter, sans-serif`
  page.append(content)
  const markup = writableInXml(new XMLSerializer().serializeToString(page))
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width * scale}" height="${height * scale}" viewBox="0 0 ${width} ${height}"><foreignObject x="0" y="0" width="100%" height="100%">${markup}</foreignObject></svg>`
  const picture = new Image()
  picture.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
  return picture.decode().then(
    () => picture,
    () => undefined,
  )
}
