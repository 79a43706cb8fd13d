import { expect, it, vi } from "vitest";
import { trustWhatSystemTrusts } from "./system-certificates";

/** What this Node.js has of it differs, and so do the certificates of whoever runs the test. */
const tls = vi.hoisted(() => ({}));
vi.mock("node:tls", () => ({ default: tls }));

it("adds what Windows trusts, asks no Mac, and never keeps the application from starting", () => {
  const report = vi.fn();
  trustWhatSystemTrusts("win32", report);

  const getCACertificates = vi.fn((from: string) => [`${from} certificate`]);
  const setDefaultCACertificates = vi.fn();
  Object.assign(tls, { getCACertificates, setDefaultCACertificates });
  trustWhatSystemTrusts("darwin", report);
  expect(getCACertificates).not.toHaveBeenCalled();

  trustWhatSystemTrusts("win32", report);
  const both = ["default certificate", "system certificate"];
  expect(setDefaultCACertificates.mock.calls).toEqual([[both]]);
  expect(report).not.toHaveBeenCalled();

  getCACertificates.mockImplementation(() => {
    throw new Error("The store is damaged");
  });
  trustWhatSystemTrusts("win32", report);
  expect(report).toHaveBeenCalledWith(expect.stringContaining("The store is damaged"));
});
