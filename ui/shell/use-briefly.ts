import { useCallback, useEffect, useRef, useState } from "react";

/** A value that goes by itself after this time. */
export function useBriefly<Value>(milliseconds: number) {
  const [value, setValue] = useState<Value | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const show = useCallback(
    (value: Value | null) => {
      clearTimeout(timer.current);
      setValue(value);
      if (value !== null) timer.current = setTimeout(() => setValue(null), milliseconds);
    },
    [milliseconds],
  );
  return [value, show] as const;
}
