import { randomBytes } from "node:crypto";
import { describe, expect, it } from "vitest";
import { EncryptionService } from "./encryption";

const service = EncryptionService.getInstance();
const key = randomBytes(32);

describe("password key", () => {
  it("is the one that every version of the program derives", async () => {
    const salt = "000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f";
    const derived = await service.derivePasswordKey("Correct-Horse-9", salt);
    expect(derived.toString("hex")).toBe(
      "4cf13ee9e80db84c783627a8b0c6efc96ce5efa88ddfc931af4ba2e6f2c5b4d0",
    );
  });

  it("fails with one sentence when the salt is no salt", async () => {
    await expect(service.derivePasswordKey("x", "")).rejects.toThrow("Key derivation failed");
  });
});

describe("sealed bytes", () => {
  it.each([0, 1, 5000])("come back whole, %i of them, 28 bytes longer while sealed", (size) => {
    const plain = randomBytes(size);
    const [first, second] = [0, 1].map(() => service.encryptBufferData(plain, key));
    expect(first).toHaveLength(size + 28);
    expect(first!.equals(second!)).toBe(false);
    expect(service.decryptBufferData(first!, key).equals(plain)).toBe(true);
  });

  it("open neither damaged, nor cut short, nor under another key", () => {
    const blob = service.encryptBufferData(Buffer.from("a secret"), key);
    for (let index = 0; index < blob.length; index++) {
      const damaged = Buffer.from(blob);
      damaged[index]! ^= 1;
      expect(() => service.decryptBufferData(damaged, key)).toThrow();
      expect(() => service.decryptBufferData(blob.subarray(0, index), key)).toThrow();
    }
    expect(() => service.decryptBufferData(blob, randomBytes(32))).toThrow();
  });
});

describe("wrapped keys", () => {
  const wrapped = service.createEscrowKey(key, key);

  it("are 60 bytes long and open again", () => {
    expect(wrapped).toHaveLength(60);
    expect(service.decryptEscrowKey(wrapped, key).equals(key)).toBe(true);
  });

  it.each([
    ["another wrapping key", wrapped, randomBytes(32)],
    ["a wrapping key of the wrong length", wrapped, randomBytes(31)],
    ["a cut blob", wrapped.subarray(0, 20), key],
    ["a stump", wrapped.subarray(0, 5), key],
  ])("say that recovery is impossible with %s", (_case, blob, wrappingKey) => {
    expect(() => service.decryptEscrowKey(blob, wrappingKey)).toThrow(
      "DECRYPTION_FAILED: The recovery key is invalid or corrupted. Please contact support.",
    );
  });
});

describe("account tokens", () => {
  it("have a key per address, whatever its letter case", async () => {
    const derived = await service.deriveOAuthTokenKey(key, "Asha@example.com");
    expect(await service.deriveOAuthTokenKey(key, "asha@EXAMPLE.com")).toEqual(derived);
    expect(await service.deriveOAuthTokenKey(key, " asha@example.com")).not.toEqual(derived);
  });

  it("come back as they went in, or with one sentence", () => {
    const tokens = { access_token: "a", expiry_date: 5, scope: "é" };
    expect(service.decryptOAuthTokens(service.encryptOAuthTokens(tokens, key), key)).toEqual(
      tokens,
    );
    const noTokens = service.encryptBufferData(Buffer.from("{half"), key);
    expect(() => service.decryptOAuthTokens(noTokens, key)).toThrow("Token decryption failed");
  });
});

it("names accounts and digests the same on every run", () => {
  expect(service.generateObscureAccountName("asha@example.com")).toBe(
    "/v0AAj+nEZYbYYu7IPImfYZy5EOUY7gvPlALaC2RkJI=",
  );
  expect(service.computeSHA256String("")).toBe(
    "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855",
  );
  expect(service.computeSHA256Multi("é", Buffer.from("b"))).toBe(
    service.computeSHA256(Buffer.from("éb")),
  );
  expect(service.generateSalt()).toMatch(/^[0-9a-f]{64}$/);
});
