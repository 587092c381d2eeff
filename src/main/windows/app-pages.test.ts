/*
 * Holds `isAppPage` against a table of addresses, once with just the packaged file and once with a
 * development server set.
 */
import { expect, test } from "vitest"
import { isAppPage } from "./app-pages"

/**
 * The space and the percent sign have to come back from `%20` and `%25` before the paths can
 * match.
 */
const packaged = { indexFile: "/opt/Pelmor 100%/dist/renderer/index.html" }
const page = "file:///opt/Pelmor%20100%25/dist/renderer/index.html"
const served = { ...packaged, devUrl: "http://127.0.0.1:5173/" }

// `%2F` makes the conversion to a path throw, which counts as no. In the last row `localhost:`
// parses as a scheme, so both origins are "null" and must still not match.
test.each([
  [packaged, `${page}?role=editor`, true],
  [packaged, `${page}?role=worker#top`, true],
  [packaged, page.replace("file://", "file://elsewhere"), false],
  [packaged, page.replace("renderer", "other"), false],
  [packaged, page.replace("/index", "%2Findex"), false],
  [packaged, "file:///home/ana/beach.mp4", false],
  [packaged, "https://example.com/index.html", false],
  [packaged, "pelmor-media://project/a.mp4", false],
  [packaged, "about:blank", false],
  [packaged, "not a url", false],
  [packaged, undefined, false],
  [served, "http://127.0.0.1:5173/any?role=editor", true],
  [served, "http://127.0.0.1:5174/?role=editor", false],
  [served, page, false],
  [{ ...packaged, devUrl: "localhost:5173" }, "data:text/html,hello", false],
])("with %j, %s is an app page: %s", (pages, address, isOwn) => {
  expect(isAppPage(address, pages)).toBe(isOwn)
})
