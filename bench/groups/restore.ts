/** How long somebody waits for their vault on a new computer, against the steps that nobody can leave out. */
import { createDecipheriv } from "node:crypto";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { PathManager } from "../../core/app/paths";
import { useTestPlatform } from "../../core/platform/test-platform";
import { restore } from "../../core/security/restore/restore-requests";
import { placeCloudVault } from "../../core/security/restore/test-cloud-vault";
import {
  configureEncryption,
  keyLiteral,
  openFile,
  openImage,
  textLiteral,
} from "../../core/store/connection";
import { EncryptionService } from "../../core/store/encryption";
import { EmailSignInService } from "../../core/sync/google/email-sign-in";
import { startGoogleDouble } from "../../standins/google/google-double";
import { compare, type Measurement } from "../measurement";
import { fill } from "./store";

/**
 * Compares unlocking a cloud vault on a new computer with the same work done by hand: download,
 * one key derivation, decryption, writing an encrypted file and one integrity check. A Google
 * double holds the vault, and placing it there yields the image's id, the salt and the key that
 * the floor needs. The third function passed to the comparison prepares an empty computer, signs
 * in and finds the vault, which is the state that the unlock starts from.
 */
const OWNER = "asha@example.com";
const PASSWORD = "Mango-Lassi-2031";
const TRANSACTIONS = 100_000;
const DEVICE_AGREES = {
  ended: "by-itself" as const,
  exitCode: 0,
  output: '{"success":true}',
  errorOutput: "",
};

export async function measure(): Promise<Measurement[]> {
  const google = await startGoogleDouble();
  Object.assign(process.env, google.settings());
  const vault = {
    password: PASSWORD,
    fill: (db: Parameters<typeof fill>[0]) => fill(db, TRANSACTIONS),
  };
  const { imageId, salt, backupKey } = await placeCloudVault(google, OWNER, vault);
  const signInWithDriveAccess = async () => {
    return { success: true as const, email: OWNER, tokens: google.tokensFor(OWNER) };
  };
  // Replaces the sign-in on the shared instance. Tokens are asked for anew on each call, not kept
  // from the first.
  Object.assign(EmailSignInService.getInstance(), { signInWithDriveAccess });
  const { onboarding } = restore.requests;
  const folder = mkdtempSync(join(tmpdir(), "zelvanti-bench-"));

  const ratio = await compare(
    async () => {
      const answer = await onboarding.restoreUnlock({ password: PASSWORD });
      // A failed unlock would be short, so it must end the run and not count as a time.
      if (!answer.success) throw new Error(answer.error);
    },
    async () => {
      const { access_token } = google.tokensFor(OWNER);
      const answer = await fetch(`${google.url}/drive/v3/files/${imageId}?alt=media`, {
        headers: { Authorization: `Bearer ${access_token}` },
      });
      const sealed = Buffer.from(await answer.arrayBuffer());

      // The key is thrown away, since the image opens with `backupKey`. The call is here only for
      // the time it takes.
      await EncryptionService.getInstance().derivePasswordKey(PASSWORD, salt);

      // The image is laid out as a nonce of 12 bytes, the ciphertext and a tag of 16 bytes. Of
      // 1,028 bytes, the slice from 12 to -16 leaves 1,000 to decipher.
      const decipher = createDecipheriv("chacha20-poly1305", backupKey, sealed.subarray(0, 12), {
        authTagLength: 16,
      });
      decipher.setAuthTag(sealed.subarray(-16));
      const plain = openImage(decipher.update(sealed.subarray(12, -16)));
      // Gives no more bytes, but compares the tag and throws if the image was altered.
      decipher.final();

      const path = join(folder, "written-out.db");
      // VACUUM INTO refuses a file that already has content, so the one from the round before has
      // to go. `force` covers the first round, when there is none.
      rmSync(path, { force: true });
      // The key literal travels in the query of a file URI, hence the percent-encoding. The whole
      // URI is then quoted once more as SQL text.
      const key = encodeURIComponent(keyLiteral(backupKey));
      plain.exec(`VACUUM INTO ${textLiteral(`${pathToFileURL(path)}?cipher=chacha20&key=${key}`)}`);
      plain.close();

      const written = openFile(path, { mustExist: true });
      configureEncryption(written, backupKey);
      if (written.pragma("integrity_check", { simple: true }) !== "ok") throw new Error("Damaged");
      written.close();
    },
    async () => {
      // The device's own program is a stand-in here, and how long that takes to start says nothing.
      const deviceUnlock = async () => DEVICE_AGREES;
      // Each round gets a computer folder of its own, so nothing restored earlier is found. All of
      // them lie in `folder` and go with it at the end.
      const computer = mkdtempSync(join(folder, "computer-"));
      useTestPlatform({ folder: computer, osName: "darwin", deviceUnlock });
      PathManager.getInstance().ensureDirectories();
      await onboarding.restoreEmailSignIn("gmail");
      const found = await onboarding.restoreDiscoverVaults();
      if (!found.success) throw new Error(found.error);
    },
  );
  rmSync(folder, { recursive: true });
  await google.close();
  const name = "unlock of 100,000 transactions / download, one key, decrypt, write out, one check";
  return [{ name, ratio, aim: 1.3 }];
}
