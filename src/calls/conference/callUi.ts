/** What every call view shares. A call is dark in every theme, so these colours are not the theme's. */
export const CALL_UI = {
  buttonSize: 48,
  buttonGap: 12,
  /** This is the space on each side of the divider before the hang-up button. */
  endGap: 20,
  dividerWidth: 22,
  columnInset: 12,
  bannerTop: 72,
  selfPreviewWidth: 104,
  selfPreviewHeight: 148,

  autoHideMs: 5000,
  fadeInMs: 150,
  fadeOutMs: 120,
  hintMs: 3000,

  onSurface: "rgba(0,0,0,0.55)",
  onSurfaceBorder: "rgba(255,255,255,0.35)",
  offSurface: "#FFFFFF",
  offSurfaceBorder: "rgba(0,0,0,0.18)",
  offIcon: "#1B2530",
  icon: "#FFFFFF",
  unavailableIcon: "rgba(255,255,255,0.45)",
  pressedOpacity: 0.6,
  paletteSurface: "rgba(20,20,24,0.85)",
  hintBg: "rgba(0,0,0,0.78)",

  danger: "#E0344B",
  ok: "#5FBF4A",
  stageIdle: "rgba(255,255,255,0.32)",
  divider: "rgba(255,255,255,0.22)",
  headerText: "#FFFFFF",
  headerSubText: "rgba(255,255,255,0.88)",
  textShadow: "rgba(0,0,0,0.65)",
  scrimColor: "#000000",
  scrimOpacity: 0.6,

  audioBg: "#141B22",
  eqPeer: "#8F86F0",
  eqMe: "#5DCAA5",
  eqDim: "#2A3346",

  groupBarBg: "#1A2430",
  groupTile: "#1E2A38",
  groupTileSpeaking: "#22344A",
  speakingAccent: "#4A8AD4",
  speakingText: "#9CC8F5",
  speakingHalo: "rgba(74,138,212,0.35)",
  groupChip: "rgba(74,138,212,0.18)",
  groupMuted: "rgba(255,255,255,0.55)",
} as const;

/** Keeps a text readable over any picture. */
export const TEXT_OVER_VIDEO = {
  textShadowColor: CALL_UI.textShadow,
  textShadowOffset: { width: 0, height: 1 },
  textShadowRadius: 4,
} as const;
