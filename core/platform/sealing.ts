/**
 * Keeps short secrets unreadable in memory between uses. The key lives only in this process, so what
 * it seals is lost with it, as it should be.
 */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import type { Secrets } from "./platform";

const CIPHER = "chacha20-poly1305";
const NONCE = 12;
const TAG = 16;
const processKey = randomBytes(32);

export const processSealing: Omit<Secrets, "store"> = {
  canSeal: () => true,

  seal(secret) {
    const nonce = randomBytes(NONCE);
    const cipher = createCipheriv(CIPHER, processKey, nonce, { authTagLength: TAG });
    return Buffer.concat([nonce, cipher.update(secret), cipher.final(), cipher.getAuthTag()]);
  },

  open(sealed) {
    const nonce = sealed.subarray(0, NONCE);
    const decipher = createDecipheriv(CIPHER, processKey, nonce, { authTagLength: TAG });
    decipher.setAuthTag(sealed.subarray(sealed.length - TAG));
    const secret = decipher.update(sealed.subarray(NONCE, sealed.length - TAG));
    // This cipher keeps nothing back for the end; joining the two would leave a copy behind.
    decipher.final();
    return secret;
  },
};
