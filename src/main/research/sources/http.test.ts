/*
 * Tests how Http waits, gives up and queues, without a network or real time. The site helper
 * replays its replies in order and answers 200 once they run out, while its sleep moves a fake
 * clock and notes each wait. The second test holds replies back by hand to see which requests are
 * under way.
 */
import { expect, test } from "vitest"
import { Http } from "./http"

type Reply = [status: number, headers?: Record<string, string>]

/** A site that gives these answers, on a clock that only waiting moves. */
function site(...replies: Reply[]) {
  let clock = 1_000_000
  const waits: number[] = []
  const asked: string[] = []
  const http = new Http({
    userAgent: "Pelmor/1",
    now: () => clock,
    async sleep(ms) {
      waits.push(ms)
      clock += ms
    },
    async fetch(url) {
      asked.push(url)
      const [status, headers] = replies.shift() ?? [200]
      return new Response("{}", { status, headers })
    },
  })
  return { http, waits, asked, get: () => http.get("https://a.example/x", "Reddit") }
}

test("a site that limits requests is waited for, and left alone when it wants more time", async () => {
  const soon = site([429, { "retry-after": "3" }])
  expect((await soon.get()).status).toBe(200)
  expect(soon.waits).toEqual([3000])

  // No header names a wait, so the pauses double from 5 seconds: 5, 10, and then the third refusal
  // ends the tries and reports the 20 that would come next.
  const silent = site([429], [429], [429])
  await expect(silent.get()).rejects.toMatchObject({
    code: "rate-limited",
    message: expect.stringContaining("(HTTP 429) for about 20 seconds"),
  })
  expect(silent.waits).toEqual([5000, 10_000])

  // 600 seconds exceed the default longest wait of 30, so the first call fails without sleeping.
  // The clock hasn't moved, so the second fails before it fetches, which leaves one address in
  // asked.
  const long = site([429, { "retry-after": "600" }])
  await expect(long.get()).rejects.toThrow("for about 600 seconds")
  await expect(long.get()).rejects.toThrow("is limiting requests for another 600 seconds. Use another source meanwhile")
  expect(long.asked).toHaveLength(1)
  expect((await long.http.get("https://b.example", "Other")).status).toBe(200)

  // A success can also announce a pause: nothing remains, and a reset of 4 seconds holds the next
  // request back for 4000 ms.
  const spent = site([200, { "x-ratelimit-remaining": "0.0", "x-ratelimit-reset": "4" }])
  await spent.get()
  await spent.get()
  expect(spent.waits).toEqual([4000])
})

test("a site gets one request at a time, and whoever gives up waits for nobody", async () => {
  const under = new Map<string, (reply: Response) => void>()
  const fetch = (url: string) => new Promise<Response>((resolve) => under.set(url, resolve))
  const http = new Http({ userAgent: "Pelmor/1", fetch })
  const giveUp = new AbortController()
  const first = http.get("https://a.example/1", "A")
  const second = http.get("https://a.example/2", "A", giveUp.signal)
  const third = http.get("https://a.example/3", "A")
  void http.get("https://b.example/1", "B")
  await expect.poll(() => [...under.keys()]).toEqual(["https://a.example/1", "https://b.example/1"])
  giveUp.abort()
  await expect(second).rejects.toMatchObject({ code: "canceled" })
  under.get("https://a.example/1")!(new Response("1"))
  expect((await first).text).toBe("1")
  await expect.poll(() => under.has("https://a.example/3")).toBe(true)
  // The abandoned request still gets its turn, but the aborted signal stops it before fetch is
  // called.
  expect(under.has("https://a.example/2")).toBe(false)
  under.get("https://a.example/3")!(new Response("3"))
  expect((await third).text).toBe("3")
})
