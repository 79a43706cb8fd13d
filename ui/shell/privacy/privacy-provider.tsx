/**
 * Privacy mode: one flag that hides every amount and identifier on the screen at once. It lives only
 * as long as the window, and starts with everything shown.
 */
import { createContext, type ReactNode, useContext, useMemo, useState } from "react";

interface PrivacyContextValue {
  isDataHidden: boolean;
  togglePrivacy(): void;
  hideData(): void;
  showData(): void;
}

const PrivacyContext = createContext<PrivacyContextValue | null>(null);

export function usePrivacy(): PrivacyContextValue {
  const value = useContext(PrivacyContext);
  if (!value) throw new Error("usePrivacy must be used within PrivacyProvider");
  return value;
}

export function PrivacyProvider({ children }: { children: ReactNode }) {
  const [isDataHidden, setHidden] = useState(false);
  const value = useMemo(
    () => ({
      isDataHidden,
      togglePrivacy: () => setHidden((hidden) => !hidden),
      hideData: () => setHidden(true),
      showData: () => setHidden(false),
    }),
    [isDataHidden],
  );
  return <PrivacyContext.Provider value={value}>{children}</PrivacyContext.Provider>;
}
