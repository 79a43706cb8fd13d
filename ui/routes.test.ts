import { matchRoutes } from "react-router";
import { expect, test } from "vitest";
import { ASSETS } from "./assets/asset-names";
import { routes } from "./routes";

test.each(Object.entries(ASSETS))("the way from the net worth to %s ends at a page", (_, asset) => {
  const missing = `ui/routes.tsx has no page at ${asset.path}, where ui/assets/asset-names.ts leads`;
  expect(matchRoutes(routes, asset.path), missing).not.toBeNull();
});
