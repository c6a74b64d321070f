import { createListeners } from "./listeners";

export interface SharedContent {
  message?: string;
  title?: string;
  url?: string;
}

export interface NewContact {
  displayName: string;
  phones: { label: "mobile"; number: string }[];
}

/** What the app hands to the world outside it. In Node there is none, and tests listen here. */
export const handedOut = {
  links: createListeners<string>(),
  shares: createListeners<SharedContent>(),
  contacts: createListeners<NewContact>(),
};
