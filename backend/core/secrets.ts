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

/** Node reads files in the same four threads, so with all of them taken no page and no photo would go out. */
const MAX_HASHES_AT_ONCE = 2;
let hashesAtWork = 0;
const waiting: (() => void)[] = [];

async function derive(secret: string, salt: string, cost: number): Promise<string> {
  if (hashesAtWork === MAX_HASHES_AT_ONCE) await new Promise<void>((start) => waiting.push(start));
  else hashesAtWork++;
  try {
    return await deriveNow(secret, salt, cost);
  } finally {
    // The latest comes first: behind hundreds under invented names, everybody who signs in would wait for half a minute.
    const startNext = waiting.pop();
    if (startNext) startNext();
    else hashesAtWork--;
  }
}

const deriveNow = (secret: string, salt: string, cost: number) =>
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
