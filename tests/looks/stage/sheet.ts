/*
 * Puts the pictures of one scene, one for each of the sheet's forms, side by side on a blank page
 * under captions, and saves a picture of the whole row at the given path.
 */
import type { Page } from "@playwright/test";
import { formName, PHONES, SHEET_FORMS } from "./forms";

/** By the name of the form. */
export type Pictures = Map<string, Buffer>;

const STYLE = `
  main { display: inline-flex; gap: 16px; padding: 16px; background: #888; font: 14px/2 sans-serif; }
  body, figure { margin: 0; }
  img { display: block; }`;

export async function drawSheet(blankPage: Page, pictures: Pictures, path: string): Promise<void> {
  const figures = SHEET_FORMS.map((form) => {
    // The image takes the phone's width from here, not its own, so a screenshot with more pixels
    // to the point still stands at the phone's size.
    const { width, height, fontScale } = PHONES[form.phone];
    const source = `data:image/png;base64,${pictures.get(formName(form))?.toString("base64")}`;
    const caption = `${formName(form)}: ${width} × ${height}, type × ${fontScale}`;
    return `<figure><figcaption>${caption}</figcaption><img width="${width}" src="${source}"></figure>`;
  });
  await blankPage.setContent(`<style>${STYLE}</style><main>${figures.join("")}</main>`);
  await blankPage.locator("main").screenshot({ path });
}
