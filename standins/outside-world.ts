/** Starts the local doubles of everything the application talks to, and says how it finds them. */
import { type AnalyticsDouble, startAnalyticsDouble } from "./analytics/analytics-double";
import { type DataServiceDouble, startDataServiceDouble } from "./data-service/data-service-double";
import { type GoogleDouble, startGoogleDouble } from "./google/google-double";

export interface OutsideWorld {
  google: GoogleDouble;
  dataService: DataServiceDouble;
  analytics: AnalyticsDouble;
  settings: Record<string, string>;
  close(): Promise<void>;
}

/** With a file given, the Google accounts outlast a restart. */
export async function startOutsideWorld(keepGoogleIn?: string): Promise<OutsideWorld> {
  const [google, dataService, analytics] = await Promise.all([
    startGoogleDouble({ keepIn: keepGoogleIn }),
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
