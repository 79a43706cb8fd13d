/** Starts the local doubles of everything the application talks to, and says how it finds them. */
import { type AnalyticsDouble, startAnalyticsDouble } from "./analytics/analytics-double";
import { type DataServiceDouble, startDataServiceDouble } from "./data-service/data-service-double";
import {
  type GoogleDouble,
  type GoogleDoubleOptions,
  startGoogleDouble,
} from "./google/google-double";

export interface OutsideWorld {
  google: GoogleDouble;
  dataService: DataServiceDouble;
  analytics: AnalyticsDouble;
  settings: Record<string, string>;
  close(): Promise<void>;
}

/** Google's accounts can outlast a restart, or begin as a copy of another world's. */
export async function startOutsideWorld(
  accounts: Pick<GoogleDoubleOptions, "keepIn" | "copyOf"> = {},
): Promise<OutsideWorld> {
  const [google, dataService, analytics] = await Promise.all([
    startGoogleDouble(accounts),
    startDataServiceDouble(),
    startAnalyticsDouble(),
  ]);
  return {
    google,
    dataService,
    analytics,
    settings: {
      ...google.settings(),
      ...dataService.settings(),
      ZELVANTI_ANALYTICS_URL: analytics.url,
      ZELVANTI_ANALYTICS_KEY: "stand-in",
    },
    close: async () => {
      await Promise.all([google.close(), dataService.close(), analytics.close()]);
    },
  };
}
