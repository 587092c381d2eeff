import { type Accessor, onCleanup, onMount } from "solid-js"

/** This close to the end counts as at the end. */
const NEAR_PX = 24

interface FollowingParts {
  area: () => HTMLElement
  content: () => HTMLElement
  isFollowing: Accessor<boolean>
  setFollowing: (isFollowing: boolean) => void
  /** An empty chat reads from its top. */
  isEmpty: Accessor<boolean>
  /** Told whether something lies above what shows. */
  onScrolled: (isScrolled: boolean) => void
}

/** Keeps the newest line in sight until the person reads further up. */
export function createFollowing({ area, content, isFollowing, setFollowing, isEmpty, onScrolled }: FollowingParts) {
  let last = { top: 0, height: 0 }

  function toEnd(): void {
    const place = area()
    place.scrollTop = isEmpty() ? 0 : place.scrollHeight
  }

  function scrolled(): void {
    const { scrollTop: top, scrollHeight: height, clientHeight } = area()
    const isAtEnd = height - top - clientHeight <= NEAR_PX
    // Lines that fold away move it up, too.
    const readsBack = top < last.top - 1 && height >= last.height
    if (isAtEnd) setFollowing(true)
    else if (readsBack) setFollowing(false)
    else if (isFollowing()) toEnd()
    last = { top: area().scrollTop, height }
    onScrolled(last.top > 0)
  }

  onMount(() => {
    const observer = new ResizeObserver(() => {
      // Where all of it shows there is nothing to go back to.
      if (area().scrollHeight <= area().clientHeight) setFollowing(true)
      if (isFollowing()) toEnd()
    })
    observer.observe(area())
    observer.observe(content())
    area().addEventListener("scroll", scrolled, { passive: true })
    onCleanup(() => observer.disconnect())
  })

  return {
    follow(): void {
      setFollowing(true)
      toEnd()
    },
  }
}
