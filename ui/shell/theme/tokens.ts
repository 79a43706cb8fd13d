/** The design tokens of the window: spacing, radii, type, shadows, and a palette for each mode. */

export type ThemeMode = "light" | "dark";

export interface PaletteTokens {
  background: Record<"primary" | "secondary" | "tertiary" | "elevated" | "overlay", string>;
  text: Record<"primary" | "secondary" | "tertiary" | "inverse" | "disabled", string>;
  accent: Record<"primary" | "secondary" | "success" | "warning" | "error" | "info", string>;
  /** The accents for words: dark (or light) enough to be read on the page and on a tinted panel. */
  readable: Record<"caption" | "primary" | "success" | "warning" | "error" | "info", string>;
  border: Record<"light" | "medium" | "strong" | "focus" | "error", string>;
  surface: Record<"hover" | "selected" | "pressed" | "disabled", string>;
  chart: Record<"primary" | "secondary" | "success" | "warning" | "error" | "neutral", string[]>;
}

const light: PaletteTokens = {
  background: {
    primary: "#FFFFFF",
    secondary: "#FFFFFF",
    tertiary: "#F1F5F9",
    elevated: "#FFFFFF",
    overlay: "rgba(0, 0, 0, 0.04)",
  },
  text: {
    primary: "#0F172A",
    secondary: "#64748B",
    tertiary: "#94A3B8",
    inverse: "#FFFFFF",
    disabled: "#CBD5E1",
  },
  accent: {
    primary: "#2563EB",
    secondary: "#0891B2",
    success: "#059669",
    warning: "#D97706",
    error: "#DC2626",
    info: "#0891B2",
  },
  readable: {
    caption: "#64748B",
    primary: "#1D4ED8",
    success: "#047857",
    warning: "#A3470B",
    error: "#B91C1C",
    info: "#0E7490",
  },
  border: {
    light: "#E2E8F0",
    medium: "#E2E8F0",
    strong: "#94A3B8",
    focus: "#2563EB",
    error: "#DC2626",
  },
  surface: {
    hover: "rgba(37, 99, 235, 0.08)",
    selected: "rgba(0, 0, 0, 0.08)",
    pressed: "rgba(0, 0, 0, 0.12)",
    disabled: "rgba(0, 0, 0, 0.02)",
  },
  chart: {
    primary: ["#2563EB", "#0891B2", "#059669", "#D97706", "#DC2626"],
    secondary: ["#4A9EFF", "#7DD3FF", "#34D399", "#FBBF24", "#F87171"],
    success: ["#059669", "#34D399", "#6EE7B7", "#A7F3D0", "#D1FAE5"],
    warning: ["#D97706", "#FBBF24", "#FCD34D", "#FDE68A", "#FEF3C7"],
    error: ["#DC2626", "#F87171", "#FCA5A5", "#FECACA", "#FEE2E2"],
    // biome-ignore format: fifteen slots, in rows of five
    neutral: [
      "#2563EB", "#0891B2", "#059669", "#D97706", "#4A9EFF",
      "#7DD3FF", "#34D399", "#FBBF24", "#8B5CF6", "#EC4899",
      "#14B8A6", "#6366F1", "#10B981", "#F59E0B", "#06B6D4",
    ],
  },
};

const dark: PaletteTokens = {
  background: {
    primary: "#0A0E1A",
    secondary: "#0A0E1A",
    tertiary: "#1E293B",
    elevated: "#0A0E1A",
    overlay: "rgba(0, 0, 0, 0.6)",
  },
  text: {
    primary: "#F8FAFC",
    secondary: "#CBD5E1",
    tertiary: "#94A3B8",
    inverse: "#0F172A",
    disabled: "#64748B",
  },
  accent: {
    primary: "#3B82F6",
    secondary: "#06B6D4",
    success: "#10B981",
    warning: "#F59E0B",
    error: "#EF4444",
    info: "#06B6D4",
  },
  readable: {
    caption: "#94A3B8",
    primary: "#60A5FA",
    success: "#10B981",
    warning: "#F59E0B",
    error: "#F87171",
    info: "#06B6D4",
  },
  border: {
    light: "#1E293B",
    medium: "#334155",
    strong: "#64748B",
    focus: "#3B82F6",
    error: "#EF4444",
  },
  surface: {
    hover: "rgba(59, 130, 246, 0.08)",
    selected: "rgba(255, 255, 255, 0.1)",
    pressed: "rgba(255, 255, 255, 0.15)",
    disabled: "rgba(255, 255, 255, 0.02)",
  },
  chart: {
    primary: ["#3B82F6", "#06B6D4", "#10B981", "#F59E0B", "#EF4444"],
    secondary: ["#60A5FA", "#22D3EE", "#34D399", "#FBBF24", "#F87171"],
    success: ["#10B981", "#34D399", "#6EE7B7", "#A7F3D0", "#D1FAE5"],
    warning: ["#F59E0B", "#FBBF24", "#FCD34D", "#FDE68A", "#FEF3C7"],
    error: ["#EF4444", "#F87171", "#FCA5A5", "#FECACA", "#FEE2E2"],
    // biome-ignore format: fifteen slots, in rows of five
    neutral: [
      "#3B82F6", "#06B6D4", "#10B981", "#F59E0B", "#60A5FA",
      "#22D3EE", "#34D399", "#FBBF24", "#A78BFA", "#F472B6",
      "#2DD4BF", "#818CF8", "#4ADE80", "#FBBF24", "#22D3EE",
    ],
  },
};

export const themeColors: Record<ThemeMode, PaletteTokens> = { light, dark };

export function getThemeColors(mode: ThemeMode): PaletteTokens {
  return themeColors[mode];
}

export const defaultThemeConfig = {
  spacing: {
    xs: "4px",
    sm: "8px",
    md: "12px",
    lg: "16px",
    xl: "24px",
    xxl: "32px",
    xxxl: "40px",
  },
  borderRadius: { sm: "4px", md: "6px", lg: "8px", xl: "12px", chip: "16px", full: "50%" },
  typography: {
    fontFamily:
      'Roboto, -apple-system, BlinkMacSystemFont, "Segoe UI", "Helvetica Neue", Arial, sans-serif',
    sizes: {
      xs: "12px",
      sm: "14px",
      md: "16px",
      lg: "18px",
      xl: "20px",
      xxl: "24px",
      xxxl: "32px",
    },
    weights: { normal: 400, medium: 500, semibold: 600, bold: 700 },
    lineHeights: { tight: 1.25, normal: 1.4, relaxed: 1.5, loose: 1.75 },
  },
  shadows: {
    sm: "0 1px 2px rgba(0, 0, 0, 0.04)",
    md: "0 2px 4px rgba(0, 0, 0, 0.06)",
    lg: "0 4px 8px rgba(0, 0, 0, 0.08)",
    xl: "0 8px 16px rgba(0, 0, 0, 0.12)",
  },
  transitions: { fast: "0.15s ease", normal: "0.2s ease", slow: "0.3s ease" },
};

/** The tokens with the mode and its palette, as the theme carries them for the screens. */
export type ThemeConfig = typeof defaultThemeConfig & { mode: ThemeMode; colors: PaletteTokens };
