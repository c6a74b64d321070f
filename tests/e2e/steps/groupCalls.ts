import type { Page } from "@playwright/test";
import type { TestBackend } from "../../support/backend";
import { button, newPerson, signUp } from "./account";
import { watchConnections } from "./calls";
import { becomeContacts } from "./contacts";
import { chatRow, createGroup, openChats } from "./groups";

/** Four new phones, each with the group's thread open. Anna is its admin. */
export async function gatherGroup(newPhone: () => Promise<Page>, backend: TestBackend, title: string) {
  const people = {
    anna: newPerson("Anna"),
    boris: newPerson("Boris"),
    vera: newPerson("Vera"),
    gleb: newPerson("Gleb"),
  };
  const phones = {
    anna: await newPhone(),
    boris: await newPhone(),
    vera: await newPhone(),
    gleb: await newPhone(),
  };
  const others = ["boris", "vera", "gleb"] as const;

  // One at a time: on a busy machine four first starts at once leave the backend no time to answer.
  for (const role of ["anna", ...others] as const) {
    await watchConnections(phones[role]);
    await signUp(phones[role], backend, people[role]);
  }
  for (const role of others) await becomeContacts(phones[role], people[role], phones.anna, people.anna);
  await createGroup(
    phones.anna,
    title,
    others.map((role) => people[role]),
  );
  await Promise.all(
    others.map((role) => openChats(phones[role]).then(() => chatRow(phones[role], title).click())),
  );
  return { people, phones };
}

/** From the group's thread. */
export async function ringMembers(page: Page, names: readonly string[]): Promise<void> {
  await button(page, "Call").click();
  await button(page, "Choose participants…").click();
  for (const name of names) await button(page, name).last().click();
  await button(page, "Call").last().click();
}

export function joinFromBar(page: Page): Promise<void> {
  return page.getByTestId("groupCallBar").getByRole("button").click();
}
