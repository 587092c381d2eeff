/** What it costs the browser to bring a message here. */
const ARRIVAL_MS = 0.03
/** One large change is no endless row of them. */
const MOST_AT_ONCE_MS = 500
/** Of the page's time, what a composition may take for as long as it likes. */
const SHARE = 0.5
/** What it may take beyond that. */
const CREDIT_MS = 2000
/** Each step of the clock brings the tree's changes, and may bring drawn pixels behind them. */
const ANSWERS = 2

/**
 * The time that a composition takes of its page by changes that nobody asked for. It may change at any moment, and each
 * message is taken up before the next click is.
 */
export class OwnPace {
  #takenMs = 0
  #last = 0
  #expected = 0

  /** The composition has been told something, and will most likely answer. */
  ask(): void {
    this.#expected = ANSWERS
  }

  /** Takes note of a message that came at `from` and has been dealt with by `now`; tells whether it is one too many. */
  isTooMuch(from: number, now: number): boolean {
    if (this.#expected > 0) {
      this.#expected--
      return false
    }
    const cost = Math.min(now - from, MOST_AT_ONCE_MS) + ARRIVAL_MS
    this.#takenMs = Math.max(0, this.#takenMs - (now - this.#last) * SHARE) + cost
    this.#last = now
    return this.#takenMs > CREDIT_MS
  }
}
