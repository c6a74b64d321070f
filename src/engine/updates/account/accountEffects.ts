import { readUntilKnown } from "../../../session/account/stay";
import { appConfig } from "../../../session/config/appConfigStore";
import { updatesPorts } from "../ports";

/** The lists that a batch has made stale. Each is read once, however many updates named it. */
export interface AccountEffects {
  contacts: boolean;
  blocked: boolean;
  devices: boolean;
  moodPhotos: boolean;
  primarySwitch: boolean;
}

export function newAccountEffects(): AccountEffects {
  return { contacts: false, blocked: false, devices: false, moodPhotos: false, primarySwitch: false };
}

export async function flushAccountEffects(effects: AccountEffects): Promise<void> {
  const { contacts, devices, moodPhotos } = updatesPorts;
  if (effects.contacts) await rereadUntilKnown("не удалось перечитать контакты", contacts.refresh);
  if (effects.blocked) contacts.markBlockedStale();
  if (effects.devices) await rereadUntilKnown("не удалось перечитать устройства", devices.refreshSilently);
  if (effects.moodPhotos && appConfig().features.moodPhotos) {
    await rereadUntilKnown("не удалось перечитать настроения", moodPhotos.refresh);
  }
  if (effects.primarySwitch) await devices.refreshPrimarySwitch();
}

/** No later update would name the list again. */
const rereadUntilKnown = (failure: string, read: () => Promise<unknown>) =>
  readUntilKnown(read, `[updates] ${failure}:`)();
