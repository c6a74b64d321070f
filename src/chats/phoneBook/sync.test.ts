/*
 * Runs the phone book upload on a scripted phone that is signed in, has the contacts permission
 * and holds one number. Each test puts the consent in doubt in its own way: by a sign-out in
 * mid-request, or by a storage that cannot be read. The server's recorded calls and the returned
 * outcome are what the tests judge by.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { later, ok, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";
import type { ScriptedAnswer } from "../../platform/testing";

const BOOK = [{ givenName: "Boris", familyName: "", displayName: "", phoneNumbers: ["+79161234567"] }];

async function setUp() {
  const phone = await scriptedPhone({
    load: () => import("./sync"),
  });
  await phone.signIn();
  phone.testPlatform.permissions.set("READ_CONTACTS", "granted");
  phone.testPlatform.phoneBook.set(BOOK);
  phone.server.on("contacts.importContacts", ok({ importHash: "chain" }));
  return phone;
}

beforeEach(() => {
  const spies = (["log", "warn"] as const).map((level) => vi.spyOn(console, level).mockReturnValue());
  return () => spies.map((spy) => spy.mockRestore());
});

describe("an upload whose consent is in doubt", () => {
  it("is skipped, not failed, when a sign-out fails its request", async () => {
    const phone = await setUp();
    // `asked` tells that the request has reached the server and `answer` holds its reply back, so
    // the sign-out is sure to fall between the two.
    const [asked, answer] = [later(), later<ScriptedAnswer>()];
    phone.server.on("contacts.importContacts", () => {
      asked.resolve();
      return answer.promise;
    });

    const outcome = phone.syncPhoneBook();
    await asked.promise;
    await phone.auth().clearAuth();
    answer.resolve(refusal(403, "FORBIDDEN"));

    expect(await outcome).toBe("skipped");
  });

  it("sends nothing while the stored switch cannot be read", async () => {
    const { server, syncPhoneBookIfDue, testPlatform } = await setUp();
    testPlatform.kv.fail(new Error("storage is broken"));
    expect(await syncPhoneBookIfDue()).toBe("skipped");
    expect(server.calls("contacts.importContacts")).toEqual([]);

    testPlatform.kv.fail(null);
    expect(await syncPhoneBookIfDue()).toBe("synced");
  });
});
