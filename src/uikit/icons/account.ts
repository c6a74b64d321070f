/*
 * Draws the glyphs for people, protection, devices and settings as path data on the 24-unit grid.
 * Shapes that several glyphs share stand in constants, so a change to one shows in each glyph
 * built on it. The gear and the sun are computed from angles when the module loads. Each path
 * string needs its own leading M, because the renderer joins a glyph's paths with nothing between
 * them.
 */
import { box, circle, dot, RING } from "./drawing";
import { icon, iconWith } from "./icon";

export const IconUser = icon({
  line: [circle(12, 7.7, 4), "M4.7 20.3c.5-3.5 3.3-5.3 7.3-5.3s6.8 1.8 7.3 5.3"],
});

/** Stands to the left, leaving room for a sign or a companion. */
const PERSON = [circle(9, 8, 3.6), "M2.7 19.8c.3-3.2 2.7-4.9 6.3-4.9s6 1.7 6.3 4.9z"];
const COMPANION = ["M15.6 4.7a3.6 3.6 0 0 1 0 6.6", "M17.8 15.2c2 .7 3.3 2.2 3.5 4.6"];

/**
 * Filled, only the person in front gets ink: the companion is made of open arcs and stays outlined
 * in both forms.
 */
export const IconUsers = iconWith(
  "filled",
  { line: [...PERSON, ...COMPANION] },
  { line: [...PERSON, ...COMPANION], solid: PERSON },
);
export const IconUserPlus = icon({ line: [...PERSON, "M16 11h5.6M18.8 8.2v5.6"] });
export const IconUserMinus = icon({ line: [...PERSON, "M16 11h5.6"] });

const SHIELD =
  "M12 3c2.3 1.6 4.8 2.4 7.5 2.6v6c0 4.4-2.7 7.6-7.5 9.6-4.8-2-7.5-5.2-7.5-9.6v-6C7.2 5.4 9.7 4.6 12 3z";

export const IconShield = icon({ line: [SHIELD, "M8.9 12.1l2.2 2.2 4.1-4.4"] });
export const IconShieldAlert = icon({ line: [SHIELD, "M12 8v4.3"], solid: [dot(12, 15.6)] });
export const IconShieldOff = icon({ line: [SHIELD], struck: true });
export const IconKey = icon({
  line: [circle(8, 16, 4.5), "M11.3 12.7L20 4", "M17.7 6.3l2.8 2.8", "M14.7 9.3l2 2"],
});

const EYE = [
  "M2.5 12C4.6 7.8 7.9 5.5 12 5.5s7.4 2.3 9.5 6.5c-2.1 4.2-5.4 6.5-9.5 6.5S4.6 16.2 2.5 12z",
  circle(12, 12, 3),
];

export const IconEye = icon({ line: EYE });
export const IconEyeOff = icon({ line: EYE, struck: true });

export const IconDevice = icon({ line: [box(6, 2.7, 12, 18.6, 3), "M10.5 17.8h3"] });
export const IconGlobe = icon({
  line: [RING, "M3 12h18", "M12 3c2.6 2.5 3.9 5.5 3.9 9s-1.3 6.5-3.9 9c-2.6-2.5-3.9-5.5-3.9-9S9.4 5.5 12 3z"],
});

const KNOBS = [circle(15, 7, 2.8), circle(9, 17, 2.8)];
/**
 * The rails stop at the knobs' rims, so that no line runs through an open knob: the upper rail
 * ends at 12, and its knob begins at 15 - 2.8 = 12.2.
 */
const SLIDERS = ["M3.5 7H12M18 7h2.5", "M3.5 17H6M12 17h8.5", ...KNOBS];

export const IconSliders = iconWith("filled", { line: SLIDERS }, { line: SLIDERS, solid: KNOBS });

/** A point at a distance from the centre, clockwise from twelve o'clock. */
function polar(distance: number, degrees: number): string {
  const angle = (degrees * Math.PI) / 180;
  // In SVG y grows downwards, so the cosine is subtracted: polar(9.3, 90) gives "21.30 12.00".
  return `${(12 + distance * Math.sin(angle)).toFixed(2)} ${(12 - distance * Math.cos(angle)).toFixed(2)}`;
}

/**
 * Four corners a tooth, foot to tip to foot: the one at 0 degrees starts at "9.75 5.48" and rises
 * to "10.23 2.87". The joining L in the gear draws the valley to the next tooth.
 */
const TEETH = [0, 60, 120, 180, 240, 300].map(
  (at) => `${polar(6.9, at - 19)}L${polar(9.3, at - 11)}L${polar(9.3, at + 11)}L${polar(6.9, at + 19)}`,
);
const RAYS = [0, 45, 90, 135, 180, 225, 270, 315].map((at) => `M${polar(7.4, at)}L${polar(9.3, at)}`);

export const IconGear = icon({ line: [`M${TEETH.join("L")}z`, circle(12, 12, 2.9)] });
export const IconSun = icon({ line: [circle(12, 12, 4), ...RAYS] });
export const IconMoon = icon({ line: ["M10.3 3.7a8.6 8.6 0 1 0 10 10 7.2 7.2 0 0 1-10-10z"] });
export const IconThemeAuto = icon({ line: [RING], solid: ["M12 3a9 9 0 0 1 0 18z"] });
