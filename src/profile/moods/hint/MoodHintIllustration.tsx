/*
 * Renders the sticker of one mood kind as SVG, with the kind's translated name drawn into it.
 */
import { useMemo } from "react";
import { t } from "../../../foundation/i18n/translate";
import { SvgPicture } from "../../../platform/svgPicture";
import { type DrawnMoodKind, moodHintSvg } from "./moodHintSvg";

/** The height of a drawing for a width of 1. */
export const MOOD_HINT_ASPECT = 146 / 120;

export function MoodHintIllustration({ kind, size }: { kind: DrawnMoodKind; size: number }) {
  const label = t(`mood.kind.${kind}.label`);
  // The label is a key too, so a change of language redraws the name.
  const xml = useMemo(() => moodHintSvg(kind, label), [kind, label]);
  return <SvgPicture xml={xml} width={size} height={size * MOOD_HINT_ASPECT} />;
}
