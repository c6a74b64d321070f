/*
 * Drives the relation model through reads that the test answers by hand, in any order it likes.
 * Each state that the model reports becomes a short word in `shown`, with "…" while an action
 * runs, so a test can compare the whole sequence. Reads are numbered from zero in the order they
 * were made, by `load`, `loadIf` and the check that ends every action.
 */
import { describe, expect, it, vi } from "vitest";
import { later } from "../../../../tests/support/scriptedPhone";
import type { RelationType } from "../../../wire/contacts";
import type { ContactRelation } from "./peerRelationApi";
import { createPeerRelationModel } from "./peerRelationModel";

/**
 * Has the shape of an axios error, from which the model takes the server's code.
 */
const refused = (error: string) => ({ isAxiosError: true, response: { status: 400, data: { error } } });

function setUp() {
  const reads: ((answer: { data: ContactRelation }) => void)[] = [];
  // One mock stands for all four changes, so its call count covers whichever action ran.
  const act = vi.fn(async () => undefined);
  const getRelation = () => new Promise<{ data: ContactRelation }>((resolve) => reads.push(resolve));
  const shown: string[] = [];
  const model = createPeerRelationModel(
    { getRelation, addContact: act, acceptContact: act, block: act, unblock: act },
    "boris",
    ({ relation, busy }) =>
      shown.push(`${relation?.relation.type.replace("contactRelation", "")}${busy ? "…" : ""}`),
  );

  /** Answers the read of this number, once it has been made. */
  async function answer(read: number, type: RelationType) {
    // The read that follows an action starts only some microtasks later, so the answer has to wait
    // for it.
    await vi.waitFor(() => expect(reads.length).toBeGreaterThan(read), { interval: 1 });
    reads[read]?.({
      data: { type: "contacts.relation", relation: { type }, canMessage: false, canCall: false },
    });
    // Gives the model its turn to take the answer in before the test goes on.
    await Promise.resolve();
  }
  return { model, act, answer, shown };
}

describe("an action on a relation", () => {
  it("is shown at once, taken back when it fails, and then checked with the server", async () => {
    const { model, act, answer, shown } = setUp();
    await Promise.all([model.load(), answer(0, "contactRelationContact")]);
    act.mockRejectedValue(new Error("offline"));

    // `run` rejects only after the closing read has ended, so that read must be answered
    // alongside, or the test would hang.
    await Promise.all([
      expect(model.run("block")).rejects.toThrow("offline"),
      answer(1, "contactRelationNone"),
    ]);

    // The failed block falls back to Contact while still busy; then the server's None replaces it,
    // and only after that does the action end.
    expect(shown).toEqual(["Contact", "Blocked…", "Contact…", "None…", "None"]);
  });

  it("succeeds when the person has been invited already", async () => {
    const { model, act, answer, shown } = setUp();
    act.mockRejectedValue(refused("CONTACT_REQUEST_PENDING"));
    await Promise.all([model.run("invite"), answer(0, "contactRelationRequestSent")]);
    // The refusal causes no step back: the expected state stays, the closing read confirms it, and
    // then the busy mark goes.
    expect(shown).toEqual(["RequestSent…", "RequestSent…", "RequestSent"]);
  });

  it("admits no second action, and no answer to a read from before its end", async () => {
    const { model, act, answer, shown } = setUp();
    const accepted = later<undefined>();
    act.mockReturnValue(accepted.promise);
    void model.load();
    const running = model.run("accept");
    void model.load();
    void model.load();
    // Returns at once because "accept" is still running. The mock is therefore called once in all.
    await model.run("block");
    // This answer arrives while the action runs, and is ignored.
    await answer(1, "contactRelationRequestReceived");

    accepted.resolve(undefined);
    await Promise.all([running, answer(3, "contactRelationContact")]);
    // Reads 0 and 2 began before the action ended. Read 3 is the closing one and has been
    // accepted, so neither may replace its result.
    await answer(0, "contactRelationRequestReceived");
    await answer(2, "contactRelationRequestReceived");

    expect(act).toHaveBeenCalledOnce();
    expect(shown).toEqual(["Contact…", "Contact…", "Contact"]);
  });
});

describe("loading a relation", () => {
  it("keeps the later of two answers that cross", async () => {
    const { model, answer, shown } = setUp();
    const loads = [model.load(), model.load()];
    await answer(1, "contactRelationContact");
    // The earlier read answers last and is dropped, so RequestSent never shows.
    await answer(0, "contactRelationRequestSent");
    await Promise.all(loads);
    expect(shown).toEqual(["Contact"]);
  });

  it("forgets it, and what is on its way, only after a pause", async () => {
    const { model, answer, shown } = setUp();
    await Promise.all([model.loadIf(true), answer(0, "contactRelationNone")]);
    // A repeated load without a pause keeps the known relation in view until the new answer comes.
    void model.loadIf(true);
    expect(shown).toEqual(["None"]);

    expect(model.loadIf(false)).toBeNull();
    void model.loadIf(true);
    // Read 1 was made before the pause. The first load after the pause has cleared the relation
    // and shut out older answers, so this one changes nothing.
    await answer(1, "contactRelationContact");
    expect(model.getState().relation).toBeNull();

    model.dispose();
    // Read 2 would have been accepted, but a disposed model no longer changes its state.
    await answer(2, "contactRelationContact");
    expect(model.getState().relation).toBeNull();
  });
});
