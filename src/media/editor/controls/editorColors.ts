/** The editor is dark in every look, so that nothing competes with the photo. */
export const EDITOR_COLORS = {
  background: "#000000",
  panel: "#111111",
  chip: "#222222",
  content: "#FFFFFF",
  dimContent: "rgba(255,255,255,0.6)",
  hairline: "rgba(255,255,255,0.3)",
  accent: "#4C9BFF",
  selected: "#16304F",
  done: "#2F80ED",
  warning: "#FF9F0A",
} as const;

export const DISABLED_OPACITY = 0.35;

/** The last row of each toolbar leaves this much of its right end to the done button. */
export const DONE_BUTTON_ROOM = 80;
