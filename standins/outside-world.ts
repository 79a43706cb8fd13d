/** Starts the local doubles of everything the application talks to, and says how it finds them. */
import { type AnalyticsDouble, startAnalyticsDouble } from "./analytics/analytics-double";
import { type DataServiceDouble, startDataServiceDouble } from "./data-service/data-service-double";
import {
  type GoogleDouble,
  type GoogleDoubleOptions,
  startGoogleDouble,
} from "./google/google-double";
import { type IconDouble, startIconDouble } from "./icons/icon-double";
import { type PortalsDouble, startPortalsDouble } from "./portals/portals-double";
import { startUpdateFeed, type UpdateFeed } from "./updates/update-feed";

const SEARCH_DELAY_MS = 5_000;

export interface OutsideWorld {
  google: GoogleDouble;
  dataService: DataServiceDouble;
  analytics: AnalyticsDouble;
  icons: IconDouble;
  portals: PortalsDouble;
  updates: UpdateFeed;
  /**
   * What the application must be started with to reach these doubles and share their clock.
   */
  settings: Record<string, string>;
  close(): Promise<void>;
}

/** Google's accounts can outlast a restart, or begin as a copy of another world's. */
export interface OutsideWorldOptions extends Pick<GoogleDoubleOptions, "keepIn" | "copyOf"> {
  /** When it begins, for the application as well: "2025-06-15" is noon, or "2025-06-15T10:00". */
  today?: string;
}

export async function startOutsideWorld(options: OutsideWorldOptions = {}): Promise<OutsideWorld> {
  // What remains after "today" is taken out, keepIn and copyOf, concerns Google's accounts alone
  // and goes to that double.
  const { today, ...accounts } = options;
  // A bare date gets noon added, so "2025-06-15" becomes "2025-06-15T12:00", read in the machine's
  // local time zone. Without a date this text is meaningless, but the next line then ignores it.
  const begins = today?.includes("T") ? today : `${today}T12:00`;
  // A fixed distance in milliseconds, not a frozen moment: time runs on at its usual pace from the
  // chosen start. It is negative for a date in the past and 0 when none is given.
  const ahead = today ? new Date(begins).getTime() - Date.now() : 0;
  const now = () => Date.now() + ahead;
  const [google, dataService, analytics, icons, portals, updates] = await Promise.all([
    startGoogleDouble({ now, ...accounts }),
    startDataServiceDouble({ now }),
    startAnalyticsDouble(),
    startIconDouble(),
    startPortalsDouble(),
    startUpdateFeed(),
  ]);
  // Set before the world is handed over, so that it is in place before the application can send a
  // search.
  google.delaySearch(SEARCH_DELAY_MS, 1);
  // In the settings, later spreads win over earlier ones with the same name. The icon address
  // appears twice because one double plays both services and tells them apart by path.
  return {
    google,
    dataService,
    analytics,
    icons,
    portals,
    updates,
    settings: {
      ...google.settings(),
      ...dataService.settings(),
      ...portals.settings(),
      ...updates.settings(),
      ZELVANTI_ANALYTICS_URL: analytics.url,
      ZELVANTI_ANALYTICS_KEY: "stand-in",
      ZELVANTI_ICON_SERVICES: `${icons.url} ${icons.url}`,
      ZELVANTI_CLOCK_AHEAD: String(ahead),
    },
    // Closes all six together. A double added above must be added to this list as well, or its
    // server keeps running.
    close: async () => {
      const doubles = [google, dataService, analytics, icons, portals, updates];
      await Promise.all(doubles.map((double) => double.close()));
    },
  };
}
