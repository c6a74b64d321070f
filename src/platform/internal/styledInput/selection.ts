/** In UTF-16 units; `start` is never behind `end`. */
export interface TextSelection {
  start: number;
  end: number;
}

/** Where a selection belongs after the app, not the user, has changed the text around it. */
export function carrySelection(selection: TextSelection, before: string, after: string): TextSelection {
  if (before === after) return selection;
  const end = carryOffset(selection.end, before, after);
  const start = after.startsWith(before.slice(0, selection.start))
    ? selection.start
    : carryOffset(selection.start, before, after);
  const was = before.slice(selection.start, selection.end);
  const is = after.slice(start, end);
  // Text that was wrapped in markers or freed of them stays selected; text that was replaced does not.
  const isKept = was !== "" && is !== "" && (is.includes(was) || was.includes(is));
  return { start: isKept ? start : end, end };
}

/**
 * An offset stays in front of the text that followed it or, if that has changed, behind the text that
 * preceded it.
 */
function carryOffset(offset: number, before: string, after: string): number {
  const keepsPlace = !after.endsWith(before.slice(offset)) && after.startsWith(before.slice(0, offset));
  return keepsPlace ? offset : Math.max(0, after.length - (before.length - offset));
}
