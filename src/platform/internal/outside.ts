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

export interface GalleryCopy {
  path: string;
  name: string;
  parentFolder: string;
  mimeType: string;
  collection: "image" | "video";
}

/** What the app hands to the world outside it. In Node there is none, and tests listen here. */
export const handedOut = {
  links: createListeners<string>(),
  galleryCopies: createListeners<GalleryCopy>(),
  shares: createListeners<SharedContent>(),
  contacts: createListeners<NewContact>(),
};
