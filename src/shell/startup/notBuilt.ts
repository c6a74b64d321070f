// The members of the ports whose features this version lacks. Each does nothing and is done at once.
// A feature that arrives deletes its lines here and binds the real thing in wiring.ts.

const nothing = () => undefined;
const nothingLater = async () => undefined;
const no = () => false;

export const session = {
  clearServiceChat: nothingLater,

  clearDevices: nothing,
  clearPrimarySwitch: nothing,
};

export const engine = {
  moodPhotos: { reset: nothing },
};

export const updates = {
  serviceChat: { apply: nothingLater, applyRemoteRead: nothing },

  devices: { isLoaded: no, refreshSilently: nothingLater, refreshPrimarySwitch: nothingLater },

  moodPhotos: { refresh: nothingLater },
};
