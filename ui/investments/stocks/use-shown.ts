/** What a dialog is about. It stays while the dialog closes, and fades with it. */
import { useMemo, useState } from "react";

export function useShown<Subject>() {
  const [{ shown, open }, set] = useState<{ shown: Subject | null; open: boolean }>({
    shown: null,
    open: false,
  });
  const { show, onClose } = useMemo(
    () => ({
      show: (shown: Subject) => set({ shown, open: true }),
      onClose: () => set((last) => ({ ...last, open: false })),
    }),
    [],
  );
  return { shown, show, dialog: { open, onClose } };
}
