import { beforeEach, expect, test } from "vitest";
import type { PortalOptions, PortalProvider } from "../../common/records/portals";
import { ManualClock } from "../platform/clock";
import { openTestVault } from "../store/test-vault";
import { storedPrefill } from "./stored-prefill";

beforeEach(async () => {
  // Already the 7th in India.
  const clock = new ManualClock(Date.parse("2025-03-06T19:00:00Z"));
  const { database } = await openTestVault({ clock });
  database.getDatabase().exec(`
    INSERT INTO emails (id, email, provider) VALUES (1, 'asha@example.in', 'unknown');
    INSERT INTO credentials (id, title, username, password) VALUES
      (1, 'PAN', ' abcde1234f ', NULL), (2, 'PAN too', 'ABCDE1234F', 'a"b'), (3, 'Name', ' ravi01 ', ' '),
      (4, 'Nobody', ' ', 'x'), (5, 'EPF', NULL, 'y');
    INSERT INTO demat_account_holders (id, email_id, credential_id) VALUES
      (1, 1, 1), (2, 1, 2), (3, 1, 3), (4, 1, 4);
    INSERT INTO demat_dp_details (id, demat_account_holder_id, boid) VALUES
      (1, 1, '1'), (2, 2, '2'), (3, 3, '3'), (4, 4, '4'), (5, NULL, '5'), (6, 2, 'IN6');
    INSERT INTO epf_accounts (id, uan, member_name, credential_id) VALUES
      (1, '100', 'ASHA RAO', 5), (2, '200', 'RAVI RAO', 3), (3, '300', 'SITA RAO', NULL);`);
});

test.each<[PortalProvider, PortalOptions | undefined, object | null]>([
  ["cams", undefined, { values: { bs_date: "2015-03-05", as_date: "2025-03-05" } }],
  ["cdsl", undefined, null],
  ["cdsl", { dpDetailId: 1 }, { values: { pan: "ABCDE1234F" }, loginMode: "pan" }],
  [
    "cdsl",
    { dpDetailId: 2 },
    { values: { username: "ABCDE1234F", password: 'a"b' }, loginMode: "username" },
  ],
  ["cdsl", { dpDetailId: 3 }, { values: { username: "ravi01" }, loginMode: "username" }],
  ["cdsl", { dpDetailId: 4 }, null],
  ["cdsl", { dpDetailId: 5 }, null],
  ["nsdl", { dpDetailId: 6 }, { values: { username: "ABCDE1234F", password: 'a"b' } }],
  ["nsdl", { dpDetailId: 2 }, null],
  ["cdsl", { dpDetailId: 6 }, null],
  ["nsdl", { dpDetailId: 99 }, null],
  ["epfo", { uan: "100" }, { values: { password: "y" } }],
  ["epfo", { uan: "200" }, { values: { uan: " ravi01 ", password: " " } }],
  ["epfo", { uan: "300" }, { values: { uan: "300" } }],
  ["epfo", { uan: "9 00" }, { values: { uan: "900" } }],
  ["epfo", undefined, null],
  ["epfo", { uan: 100 } as object, null],
  ["cdsl", { dpDetailId: { id: 1 } } as object, null],
  ["cdsl", null as never, null],
])("%s %j gets %j", (provider, options, expected) => {
  expect(storedPrefill(provider, options)).toEqual(expected);
});
