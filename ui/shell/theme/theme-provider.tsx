/** Keeps the window's light or dark mode, remembers it between starts, and applies its theme. */
import CssBaseline from "@mui/material/CssBaseline";
import { ThemeProvider as KitThemeProvider } from "@mui/material/styles";
import {
  createContext,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useMemo,
  useState,
} from "react";
import { createAppTheme } from "./theme";
import type { ThemeMode } from "./tokens";

/** `assets/first-paint.js` reads the same key before the first frame is drawn. */
const STORAGE_KEY = "theme-mode";

export const themeUtils = {
  getStoredTheme(): ThemeMode {
    return localStorage.getItem(STORAGE_KEY) === "dark" ? "dark" : "light";
  },
  storeTheme(mode: ThemeMode): void {
    localStorage.setItem(STORAGE_KEY, mode);
  },
  toggleTheme(mode: ThemeMode): ThemeMode {
    const other = mode === "light" ? "dark" : "light";
    themeUtils.storeTheme(other);
    return other;
  },
};

interface ThemeContextValue {
  mode: ThemeMode;
  toggleTheme(): void;
  setTheme(mode: ThemeMode): void;
}

const ThemeContext = createContext<ThemeContextValue | null>(null);

export function useTheme(): ThemeContextValue {
  const value = useContext(ThemeContext);
  if (!value) throw new Error("useTheme must be used within a ThemeProvider");
  return value;
}

export function ThemeProvider({ children }: { children: ReactNode }) {
  const [mode, setMode] = useState(themeUtils.getStoredTheme);
  const theme = useMemo(() => createAppTheme(mode), [mode]);
  const value = useMemo(
    () => ({
      mode,
      toggleTheme: () => setMode(themeUtils.toggleTheme(mode)),
      setTheme: (next: ThemeMode) => {
        themeUtils.storeTheme(next);
        setMode(next);
      },
    }),
    [mode],
  );
  useLayoutEffect(() => {
    document.documentElement.dataset.theme = mode;
  }, [mode]);
  return (
    <ThemeContext.Provider value={value}>
      <KitThemeProvider theme={theme}>
        <CssBaseline />
        {children}
      </KitThemeProvider>
    </ThemeContext.Provider>
  );
}
