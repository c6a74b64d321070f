// The members of the ports whose features this version lacks. Each does nothing and is done at once.
// A feature that arrives deletes its lines here and binds the real thing in wiring.ts.

const nothing = () => undefined;
const nothingLater = async () => undefined;
const no = () => false;
const noLater = async () => false;

export const session = {
  resetLiveLocation: nothingLater,

  clearServiceChat: nothingLater,

  clearDevices: nothing,
  clearPrimarySwitch: nothing,
};

export const chatData = { stopLiveOnBubbleDeleted: nothingLater };

export const engine = {
  liveLocation: {
    acceptStartKey: nothingLater,
    acceptRequestedKey: noLater,
    answerKeyRequest: nothingLater,
    rememberKeyIfEmpty: nothingLater,
    keyFor: nothingLater,
    applyPoint: nothing,
  },

  moodPhotos: { reset: nothing },
};

export const updates = {
  serviceChat: { apply: nothingLater, applyRemoteRead: nothing },

  devices: { isLoaded: no, refreshSilently: nothingLater, refreshPrimarySwitch: nothingLater },

  moodPhotos: { refresh: nothingLater },

  liveLocation: { refresh: nothing, clear: nothing },
};
