/*
 * Follows redirects through a stubbed fetch and checks where an address ends, or with which
 * message it is refused.
 */
import { afterEach, expect, test, vi } from "vitest"
import { endOfAddress } from "./web-source"

afterEach(() => vi.unstubAllGlobals())

// Ends are remembered between cases, so each row starts from an address of its own.
test.each([
  [
    "a moved film",
    { "https://a.example/1": "/2", "https://a.example/2": "https://b.example/film.mp4" },
    "https://b.example/film.mp4",
  ],
  [
    "a service of this machine",
    { "https://a.example/3": "http://127.0.0.1:8080/camera.mp4" },
    "http://127.0.0.1:8080/camera.mp4 is not loaded",
  ],
  ["nowhere", { "https://a.example/4": "/4" }, "without end"],
])("an address that leads to %s", async (_where, leads: Record<string, string>, expected) => {
  const asked: string[] = []
  vi.stubGlobal("fetch", async (address: string) => {
    asked.push(address)
    const location = leads[address]
    const answer = location ? new Response(null, { status: 302, headers: { location } }) : new Response("film")
    // A Response made by hand has an empty url, but the end of the way is read from there.
    return Object.defineProperty(answer, "url", { value: address })
  })
  const end = await endOfAddress(Object.keys(leads)[0]!).catch(({ message }: Error) => message)
  expect(end).toContain(expected)
  // The http: target must be refused before it is fetched, not after.
  expect(asked.every((address) => address.startsWith("https:"))).toBe(true)
})
