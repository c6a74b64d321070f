/** The app draws all controls itself, so every screen of the kit's own is off. */
export const JITSI_FLAGS = {
  "prejoinpage.enabled": false,
  "pip.enabled": false,
  "calendar.enabled": false,
  "toolbox.enabled": false,
  "notifications.enabled": false,
  "invite.enabled": false,
  "tile-view.enabled": false,
};

export const JITSI_CONFIG = {
  startWithAudioMuted: false,
  startWithVideoMuted: false,
  prejoinConfig: { enabled: false },
  notifyOnConferenceDestruction: false,
  hideDisplayName: true,
  constraints: {
    video: {
      frameRate: { max: 30 },
      height: { ideal: 720, max: 720, min: 180 },
      width: { ideal: 1280, max: 1280, min: 320 },
    },
  },
};

/** For voice calls, and for every group call. */
export const JITSI_CONFIG_AUDIO = { ...JITSI_CONFIG, startWithVideoMuted: true, startAudioOnly: true };
