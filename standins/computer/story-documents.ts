/** The documents of a random story: what may happen to them, and whether all is well with them in the end. */
import type { Computer } from "./computer";
import type { Household } from "./household";

export class StoryDocuments {
  private filed = 0;
  private readonly opened = new Set<string>();
  private readonly closed: { name: string; on: string }[] = [];
  private readonly faults: string[] = [];

  /** A document's name counts as typed: it may not vanish either. */
  constructor(private readonly typed: Set<string>) {}

  /** What somebody who can write may do with them. */
  events(computer: Computer): { says: string; weight: number; run: () => unknown }[] {
    const name = `document ${this.filed + 1}.pdf`;
    const file = async () => {
      this.filed++;
      if (await computer.do("fileDocument", name)) this.typed.add(name);
    };
    const throwAway = () => computer.do("throwDocumentAway");
    const fileAgain = () => computer.do("fileDocumentAgain");
    return [
      { says: `${computer.name} files ${name}`, weight: 1, run: file },
      { says: `${computer.name} throws a document away`, weight: 0.2, run: throwAway },
      { says: `${computer.name} files one of these again`, weight: 0.2, run: fileAgain },
    ];
  }

  /** In the end, for each computer in turn, as it is signed in. */
  async open(computer: Computer, { google, email, now }: Household): Promise<void> {
    const { opened, closed, missing } = await computer.during(computer.do("openDocuments"), now);
    const stored = google.files(email).map(({ name }) => name);
    for (const name of [...opened, ...closed]) {
      if (stored.includes(name) || missing.includes(name)) continue;
      this.faults.push(`UNTOLD ${computer.name} doesn't say that the drive lacks ${name}`);
    }
    for (const name of opened) this.opened.add(name);
    for (const name of closed) this.closed.push({ name, on: computer.name });
  }

  /** A document that no computer has any more was lost together with one; nobody can open that. */
  findFaults(): string[] {
    const closed = this.closed.filter(({ name }) => this.opened.has(name));
    return [...this.faults, ...closed.map(({ name, on }) => `CLOSED ${name} on ${on}`)];
  }
}
