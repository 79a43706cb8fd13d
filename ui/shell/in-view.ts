/** For what is worth its effort only while somebody can see it. */
import { type RefObject, useEffect, useRef, useState } from "react";

/** Whether the element with this ref is in view, or will be after a little scrolling. */
export function useInView<Place extends HTMLElement>(): [RefObject<Place | null>, boolean] {
  const place = useRef<Place>(null);
  const [isInView, setInView] = useState(false);
  useEffect(() => {
    const observer = new IntersectionObserver(
      (entries) => setInView(entries.at(-1)?.isIntersecting ?? false),
      { scrollMargin: "50%" },
    );
    observer.observe(place.current!);
    return () => observer.disconnect();
  }, []);
  return [place, isInView];
}
