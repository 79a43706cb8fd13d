/** A local double of the analytics service: takes usage events and remembers them. */
import type { IncomingMessage, ServerResponse } from "node:http";
import {
  answerControl,
  answerJson,
  isControlRequest,
  type RunningServer,
  readBody,
  serve,
} from "../controls";

/**
 * The key comes from the request's app-key header, the other fields from its JSON body, which is
 * taken over unchecked.
 */
export interface ReceivedEvent {
  key: string;
  timestamp: string;
  name: string;
  properties?: Record<string, unknown>;
  system: Record<string, unknown>;
}

export async function startAnalyticsDouble(port?: number): Promise<AnalyticsDouble> {
  const double = new AnalyticsDouble();
  await double.listen(port);
  return double;
}

export class AnalyticsDouble {
  private readonly received: ReceivedEvent[] = [];
  private server: RunningServer | null = null;

  async listen(port?: number): Promise<void> {
    this.server = await serve((request, response) => this.answer(request, response), port);
  }

  get url(): string {
    if (!this.server) throw new Error("The analytics double is not running");
    return this.server.url;
  }

  /** Every event so far, as they happened: on their way one can overtake another. */
  events(): ReceivedEvent[] {
    // toSorted sorts a copy, so the received array keeps the order of arrival; events with equal
    // timestamps stay in that order too.
    return this.received.toSorted((a, b) => a.timestamp.localeCompare(b.timestamp));
  }

  async close(): Promise<void> {
    await this.server?.close();
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // Comes before the key check, so control requests need no key and aren't stored as events
    // here.
    if (isControlRequest(request)) return answerControl(this, request, response);
    const key = request.headers["app-key"];
    if (!key) return answerJson(response, 401, { error: "No application key" });
    const event = JSON.parse((await readBody(request)).toString("utf8"));
    // Stored before the 204 goes out: a sender that has its answer can count on finding the event
    // in events().
    this.received.push({ key: String(key), ...event });
    response.writeHead(204).end();
  }
}
