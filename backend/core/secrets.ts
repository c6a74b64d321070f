import { createHash, createHmac, randomBytes, scrypt, timingSafeEqual } from "node:crypto";

/**
 * This is the hash of a password or a PIN. It records its own cost, so that it can still be checked after
 * that setting changes.
 */
export interface SlowHash {
  salt: string;
  cost: number;
  hash: string;
}

export const randomToken = () => randomBytes(32).toString("base64url");

export const randomHex = () => randomBytes(16).toString("hex");

export const digest = (value: string) => createHash("sha256").update(value).digest("base64url");

export const hmac = (key: string, value: string, encoding: "base64" | "base64url") =>
  createHmac("sha256", key).update(value).digest(encoding);

/** Compares digests, so that the time taken tells neither a length nor a common beginning. */
export const sameSecret = (a: string, b: string) =>
  timingSafeEqual(Buffer.from(digest(a)), Buffer.from(digest(b)));

const derive = (secret: string, salt: string, cost: number) =>
  new Promise<string>((resolve, reject) => {
    scrypt(secret, salt, 32, { cost, maxmem: 2 ** 28 }, (error, key) =>
      error ? reject(error) : resolve(key.toString("base64")),
    );
  });

export async function slowHash(secret: string, cost: number): Promise<SlowHash> {
  const salt = randomHex();
  return { salt, cost, hash: await derive(secret, salt, cost) };
}

export async function matchesHash(secret: string, { salt, cost, hash }: SlowHash): Promise<boolean> {
  return sameSecret(await derive(secret, salt, cost), hash);
}
