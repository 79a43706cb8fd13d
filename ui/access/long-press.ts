/** For what happens only when the pointer stays down on it for three seconds. */
import { type PointerEvent, useEffect, useEffectEvent, useState } from "react";

const LONG_PRESS_MS = 3000;

/** Spread the handlers over the element. */
export function useLongPress(onLongPress: () => void) {
  const [pressedAt, setPressedAt] = useState<number | null>(null);
  const finish = useEffectEvent(() => {
    setPressedAt(null);
    onLongPress();
  });
  useEffect(() => {
    if (pressedAt === null) return;
    const timer = setTimeout(() => finish(), LONG_PRESS_MS);
    return () => clearTimeout(timer);
  }, [pressedAt]);

  const release = () => setPressedAt(null);
  const handlers = {
    // The other buttons open menus, and those swallow the release.
    onPointerDown: ({ button, timeStamp }: PointerEvent) => button === 0 && setPressedAt(timeStamp),
    onPointerUp: release,
    onPointerLeave: release,
    onPointerCancel: release,
  };
  return { isPressed: pressedAt !== null, handlers };
}
