/** How soon a page with hundreds of cards shows the first of them, against one that has ten. */
import { launch, type RunningApp } from "../../journeys/app";
import { compare, type Measurement } from "../measurement";

const MANY = 400;

/**
 * Fills two kinds of assets in one new vault, 400 cars and 10 others, and compares the time until
 * each page has painted its first cards.
 */
export async function measure(): Promise<Measurement[]> {
  const app = await launch({ vault: "new" });
  try {
    await fill(app, "vehicles.assets.createVehicle", MANY, { vehicle_type: "car" });
    await fill(app, "misc.assets.createAsset", 10);
    // Gives back a function, so that compare() can run the same page as often as it likes.
    const show = (page: string) => () => app.page.evaluate(showCards, `/assets/other/${page}`);
    // Both pages are shown once beforehand, so that neither side has to bear its first visit.
    await show("vehicles")();
    await show("misc")();
    // The last function leaves for a page without cards and waits for its text. Otherwise
    // showCards() would find the cards still standing there and end at once.
    const ratio = await compare(show("vehicles"), show("misc"), async () => {
      await app.page.evaluate("location.hash = '/assets/other/gold-silver'");
      await app.page.getByText("No gold or silver yet").waitFor();
    });
    return [{ name: `the first of ${MANY} cards / of 10, from the click`, ratio, aim: 2 }];
  } finally {
    await app.close();
  }
}

/**
 * Creates the assets one after another through the app's own call. What kind holds is added to
 * every asset.
 */
async function fill(app: RunningApp, create: string, count: number, kind = {}): Promise<void> {
  for (let number = 1; number <= count; number++) {
    const asset = { ...kind, display_name: `Number ${number}`, current_value: number };
    await app.call(`otherAssets.${create}`, asset, []);
  }
}

/** Runs inside the page: until the first cards have been painted. */
async function showCards(address: string): Promise<void> {
  // A new hash changes the page without loading the document anew, so this function goes on
  // running.
  location.hash = address;
  while (!document.querySelector("[id^=record-]")) await new Promise(requestAnimationFrame);
  // A frame's callback runs before that frame is painted. The timeout set inside it comes after,
  // so the painting is counted too.
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)));
}
