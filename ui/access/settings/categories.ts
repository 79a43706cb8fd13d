/** What the settings page offers, in this order. Each section has a file of its own. */
import type { ComponentType } from "react";
import { UpdatesSection } from "../updates/updates-section";
import { AboutSection } from "./about-section";
import type { AutoLock } from "./auto-lock";
import { DataSection } from "./data-section";
import { DevicesSection } from "./devices-section";
import { SecuritySection } from "./security-section";

/** What the page reads once, for every section that shows it. */
export interface Versions {
  /** Empty until it is known. */
  appVersion: string;
  dbSchemaVersion: number | null;
}

/** What outlasts a look at another section. */
interface SectionProps extends Versions {
  autoLock: AutoLock;
}

interface Category {
  id: string;
  label: string;
  isDesktopOnly?: true;
  Section: ComponentType<SectionProps>;
}

export const CATEGORIES: Category[] = [
  { id: "data", label: "Data storage", isDesktopOnly: true, Section: DataSection },
  { id: "devices", label: "Devices", isDesktopOnly: true, Section: DevicesSection },
  { id: "security", label: "Security", Section: SecuritySection },
  { id: "updates", label: "Updates", isDesktopOnly: true, Section: UpdatesSection },
  { id: "about", label: "About", Section: AboutSection },
];
