import type { InputOf } from "../../src/wire/api";
import type { Backend, Caller } from "../backend";
import { countNews } from "../core/flood";
import { refuse } from "../core/refusal";
import { randomHex } from "../core/secrets";
import type { Account } from "../state/account";
import { introduce, tellOfNumbers } from "./relations";

/** This is more than any real phone book holds. */
const MAX_NUMBERS = 50_000;

/** One book alone proves nothing: anybody can write any number into theirs. */
export function savedEachOther(a: Account, b: Account): boolean {
  const saved = (self: Account, { phoneNumber }: Account) =>
    Boolean(phoneNumber && self.savedNumbers?.has(phoneNumber));
  return a !== b && saved(a, b) && saved(b, a);
}

/** Returns the hash that the next batch or the confirmation must bring. */
export function importBatch(
  { device }: Caller,
  { importHash, contacts }: InputOf<"contacts.importContacts">,
) {
  if (importHash === null) device.phoneBookImport = { hash: "", numbers: new Set() };
  else if (device.phoneBookImport?.hash !== importHash) refuse("IMPORT_HASH_INVALID");
  const chain = device.phoneBookImport;
  if (chain.numbers.size + contacts.length > MAX_NUMBERS) refuse("INPUT_INVALID");
  for (const number of contacts) chain.numbers.add(number);
  chain.hash = randomHex();
  return chain.hash;
}

/** The uploaded book takes the place of the earlier one. */
export function confirmImport(caller: Caller, importHash: string): void {
  const { backend, account, device } = caller;
  const chain = device.phoneBookImport;
  if (!importHash || chain?.hash !== importHash) refuse("IMPORT_HASH_INVALID");
  countNews(caller);
  device.phoneBookImport = undefined;
  matchAround(backend, account, () => {
    account.savedNumbers = chain.numbers;
  });
}

/** The contacts that the book has made stay contacts. */
export function forgetPhoneBook(backend: Backend, account: Account): void {
  for (const device of account.devices.values()) device.phoneBookImport = undefined;
  matchAround(backend, account, () => {
    account.savedNumbers = undefined;
  });
}

/** Makes a change to an account's book or to its own number, and acts on the pairs that it makes and breaks. */
export function matchAround(backend: Backend, account: Account, change: () => void): void {
  const matches = () =>
    [...backend.state.accounts.values()].filter((other) => savedEachOther(account, other));
  const before = matches();
  change();
  const after = matches();
  for (const other of new Set([...before, ...after])) {
    const isMatch = after.includes(other);
    const isNewContact = isMatch && introduce(backend, account, other);
    if (isNewContact || isMatch !== before.includes(other)) tellOfNumbers(backend, account, other);
  }
}
