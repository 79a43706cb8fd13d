/**
 * Sends usage events to the analytics service, one small JSON request each. What was handed over
 * before the application is ready waits and goes out in order.
 */
import { isoNow } from "../platform/now";
import { platform } from "../platform/platform";

const LIMIT_MS = 15_000;

export type EventProperties = Record<string, string | number | boolean>;

export class AnalyticsClient {
  private readonly url: URL;

  constructor(
    url: string,
    private readonly key: string,
  ) {
    this.url = new URL(url);
  }

  async send(name: string, properties?: EventProperties): Promise<void> {
    const timestamp = isoNow();
    await platform().application.whenReady();
    const answer = await fetch(this.url, {
      method: "POST",
      headers: { "Content-Type": "application/json", "App-Key": this.key },
      body: JSON.stringify({ timestamp, name, properties, system: systemProperties() }),
      signal: AbortSignal.timeout(LIMIT_MS),
    });
    await answer.body?.cancel();
  }
}

function systemProperties() {
  const { application } = platform();
  return {
    appVersion: application.version,
    isDevelopment: !application.isPackaged,
    locale: Intl.DateTimeFormat().resolvedOptions().locale,
    osName: application.osName,
    engineName: "Node.js",
    engineVersion: process.versions.node,
  };
}
