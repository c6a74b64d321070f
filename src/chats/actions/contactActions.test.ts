/*
 * Runs blocking and inviting against a scripted server, to pin down when the contact lists are
 * read again and which failures reach the caller. Each test takes a signed-in phone from `setUp`
 * and scripts the answers before it acts.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { ok, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";

async function setUp() {
  // The failed reading of the lists is reported through `console.warn`, which would clutter the
  // test output.
  const warn = vi.spyOn(console, "warn").mockImplementation(() => undefined);
  onTestFinished(() => warn.mockRestore());
  const phone = await scriptedPhone({
    load: async () => ({
      ...(await import("../../session/transport/pts")),
      ...(await import("../contacts/contactsStore")),
      ...(await import("./contactActions")),
    }),
  });
  await phone.signIn();
  return phone;
}

it("counts a block as done, and tells the log and the blocked list, though the contacts cannot be read", async () => {
  const { server, setPtsSink, contactActions, useContactsStore } = await setUp();
  const onPts = vi.fn();
  setPtsSink(onPts);
  server.on("contacts.block", ok({ pts: "7" }));
  server.on("contacts.getContacts", refusal(400, "UNHEARD_OF"));

  await contactActions.block("boris");

  expect(onPts).toHaveBeenCalledExactlyOnceWith("7");
  expect(useContactsStore.getState().blockedRevision).toBe(1);
  // A single attempt: the refused reading is not repeated by the action.
  expect(server.calls("contacts.getContacts")).toHaveLength(1);
});

// A pending request means that the local lists are out of date, so they are read once. The limit
// says nothing about them, so they are left alone.
it.each([
  ["CONTACT_REQUEST_PENDING", 1],
  ["CONTACTS_LIMIT_REACHED", 0],
])("fails an invitation refused with %s after reading the lists %i times", async (code, reads) => {
  const { server, contactActions } = await setUp();
  server.on("contacts.addContact", refusal(400, code));
  await expect(contactActions.invite("boris")).rejects.toThrow();
  expect(server.calls("contacts.getContacts")).toHaveLength(reads);
});
