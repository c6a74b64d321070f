/*
 * Gives each audio route its icon and its words, for the output list and for the sound button.
 */
import { t } from "../../foundation/i18n/translate";
import { IconBluetooth, IconEarpiece, IconHeadphones, IconSpeaker } from "../../uikit/UiKit";
import type { AudioRoute, KnownAudioRoute } from "../conference/snapshot";

export const CONTROL_ICON_SIZE = 22;

/**
 * Getters call `t` at each read; plain strings would be fixed when the module loads.
 */
export const AUDIO_ROUTE_LABEL: Readonly<Record<KnownAudioRoute, string>> = {
  get SPEAKER() {
    return t("call.audioSpeaker");
  },
  get EARPIECE() {
    return t("call.audioEarpiece");
  },
  get HEADPHONES() {
    return t("call.audioHeadphones");
  },
  get BLUETOOTH() {
    return t("call.audioBluetooth");
  },
  get CAR() {
    return t("call.audioCar");
  },
};

/**
 * Covers `UNKNOWN` too, which the labels do not.
 */
const ICONS = {
  UNKNOWN: IconSpeaker,
  SPEAKER: IconSpeaker,
  EARPIECE: IconEarpiece,
  HEADPHONES: IconHeadphones,
  BLUETOOTH: IconBluetooth,
  CAR: IconBluetooth,
};

export function audioRouteIcon(route: AudioRoute, color: string, size = CONTROL_ICON_SIZE) {
  const Icon = ICONS[route];
  return <Icon color={color} size={size} />;
}

/**
 * `UNKNOWN` must be split off before the lookup, as it has no label to insert.
 */
export function soundButtonLabel(route: AudioRoute): string {
  return route === "UNKNOWN" ? t("call.sound") : t("call.soundRoute", { route: AUDIO_ROUTE_LABEL[route] });
}
