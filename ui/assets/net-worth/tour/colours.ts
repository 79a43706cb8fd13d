/** The tour has colours of its own, so that nobody takes it for a part of the page. */
import type { Theme } from "@mui/material/styles";

const TOUR_VISUAL = {
  light: {
    overlay: "rgba(15, 23, 42, 0.20)",
    cardBg: "#FFFFFF",
    cardBorder: "#E2E8F0",
    cardShadow: "0 16px 48px rgba(15, 23, 42, 0.14), 0 0 0 1px rgba(226, 232, 240, 0.9)",
    accent: "#0F766E",
    accentHover: "#0D9488",
    accentMuted: "#F0FDFA",
    /** Of the frame. */
    glow: "rgba(15, 118, 110, 0.45)",
    /** On the accent. */
    buttonText: "#FFFFFF",
    title: "#0F172A",
    body: "#475569",
    muted: "#94A3B8",
  },
  dark: {
    overlay: "rgba(2, 6, 23, 0.32)",
    cardBg: "#1E293B",
    cardBorder: "#334155",
    cardShadow: "0 20px 56px rgba(0, 0, 0, 0.5), 0 0 0 1px rgba(51, 65, 85, 0.8)",
    accent: "#2DD4BF",
    accentHover: "#14B8A6",
    accentMuted: "rgba(45, 212, 191, 0.12)",
    glow: "rgba(45, 212, 191, 0.40)",
    buttonText: "#0F172A",
    title: "#F8FAFC",
    body: "#CBD5E1",
    muted: "#64748B",
  },
};

export const getZelvantiTourVisual = ({ palette }: Theme) => TOUR_VISUAL[palette.mode];
