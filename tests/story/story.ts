/*
 * Builds the five devices of the story and lists the steps that they go through on one shared
 * backend. `tellStory` runs the entries of `STORY` in the order in which they stand here and hands
 * the same cast to each, so later steps rely on the chats, names and sessions that earlier ones
 * left. Messages are found again by their text, so a changed text must be changed in its later
 * uses too.
 */
import type { TestBackend } from "../support/backend";
import { sleepADay } from "./clock";
import * as they from "./deeds";
import { type Device, newDevice } from "./device";
import type { FailCall } from "./phone";

/** Everybody's devices. */
export interface Cast {
  anna: Device;
  boris: Device;
  vera: Device;
  /**
   * Neither the tablet nor the new phone is used before the step that links it or moves to it.
   */
  annasTablet: Device;
  annasNewPhone: Device;
}

/** Each device gets a `failCall` of its own. */
export function gather(backend: TestBackend, failCalls: () => FailCall): Cast {
  const device = (name: string) => newDevice(backend, name, failCalls());
  return {
    anna: device("Anna"),
    boris: device("Boris"),
    vera: device("Vera"),
    annasTablet: device("Anna"),
    annasNewPhone: device("Anna"),
  };
}

const PIN = "2468";

/** Everything that people do with the app. A step leaves nothing to the next but what the devices show. */
export const STORY: Record<string, (cast: Cast) => Promise<unknown>> = {
  async "three people sign up"({ anna, boris, vera }) {
    for (const user of [anna, boris, vera]) await they.signUp(user);
  },

  async "Anna makes friends"({ anna, boris, vera }) {
    // Both befriend Anna; this step does not make Boris and Vera contacts of each other.
    for (const friend of [boris, vera]) await they.becomeContacts(anna, friend);
  },

  async "Anna and Boris write to each other"({ anna, boris }) {
    await they.openChat(anna, boris);
    await they.openChat(boris, anna);
    await they.write(anna, "Boris", "Hello");
    await they.write(anna, "Boris", "Wrong chat");
    await boris.message("Anna", "Hello");
    // `edit` finds the message by this misspelt text; afterwards it goes by "Hello to you", which
    // is what Anna reacts to.
    await they.write(boris, "Anna", "Helo");
    await they.edit(boris, "Anna", "Helo", "Hello to you");
    await they.deleteForAll(anna, "Boris", "Wrong chat");
    await they.react(anna, "Boris", "Hello to you", "👍");
    await they.read(anna, "Boris");
  },

  async "they write again on the next day"({ anna, boris }) {
    sleepADay();
    await they.write(anna, "Boris", "Good morning");
    await they.write(boris, "Anna", "Good morning, Anna");
  },

  async "a group plans a picnic"({ anna, boris, vera }) {
    await they.foundGroup(anna, "Picnic", boris, vera);
    // One after the other, so the texts arise in a fixed order. The pin, the report and Vera's
    // restored history refer to them later.
    for (const user of [anna, boris, vera]) await they.write(user, "Picnic", `${user.name} is coming`);
    await they.pinForAll(anna, "Picnic", "Vera is coming");
    await they.attach(boris, "Picnic", "The place", "photo");
    await they.attach(boris, "Picnic", "The list", "file");
    await they.download(vera, "Picnic", "The list");
    await they.reportMessage(boris, "Picnic", "Anna is coming");
  },

  async "Boris tells of himself"({ boris }) {
    // Later steps look for his chat under this new name.
    await they.changeName(boris, "Boris B.");
    await they.changePicture(boris);
    await they.showMood(boris);
  },

  async "Anna calls Boris"({ anna, boris }) {
    // This has to resolve while the call is still unanswered, since `answer` runs only after it.
    await they.call(anna, boris);
    await they.answer(boris);
    await they.hangUp(anna);
  },

  async "Anna links a tablet"({ anna, annasTablet }) {
    await they.linkTablet(annasTablet, anna);
    // Anna wrote this before the tablet was linked, so finding it shows that older history has
    // reached the tablet.
    await annasTablet.message("Boris B.", "Hello");
    await they.write(annasTablet, "Picnic", "From my tablet");
  },

  async "Anna moves to a new phone"({ anna, annasNewPhone }) {
    // The joining device comes first, as with the tablet. No later step uses the old phone.
    await they.moveTo(annasNewPhone, anna);
    await annasNewPhone.message("Boris B.", "Hello");
    await they.write(annasNewPhone, "Picnic", "From my new phone");
  },

  async "Boris signs out and back in"({ boris }) {
    await they.signOut(boris);
    await they.signIn(boris);
    await they.write(boris, "Picnic", "I am back");
  },

  async "Vera restores her wiped history"({ vera }) {
    await they.read(vera, "Picnic");
    await they.setPin(vera, PIN);
    await they.backUp(vera, PIN);
    // Must follow the backup, from which the history is to come back. Boris signs out without this
    // `true`.
    await they.signOut(vera, true);
    await they.signIn(vera);
    await they.restoreBackup(vera, PIN);
    // Written in the picnic step, before the backup was made.
    await vera.message("Picnic", "Vera is coming");
  },

  async "Vera shows the way"({ vera }) {
    await they.shareLocation(vera, "Picnic");
  },
};
