/** A colour named `onSomething` is for what is drawn on top of that something. */
export interface ThemeColors {
  brand: string;
  brandSoft: string;
  brandHalf: string;
  reactionOnAccent: string;
  reactionOnAccentMine: string;
  /** The call to action: the one button that a screen leads to. */
  cta: string;
  ctaSoft: string;
  accentWarm: string;
  onAccent: string;
  background: string;
  surface: string;
  surfaceMuted: string;
  /** Text, from the strongest to the faintest: ink, inkSecondary, muted, placeholder. */
  ink: string;
  inkSecondary: string;
  muted: string;
  placeholder: string;
  border: string;
  divider: string;
  tabBar: string;
  tabActiveBg: string;
  heroGradient: readonly [string, string];
  onHero: string;
  onHeroMuted: string;
  heroTile: string;
  /** Eight colours for the names of authors in a group, picked by the user id. */
  peerNames: readonly string[];
  /** Eight backgrounds for letter avatars, picked by the user id. */
  avatars: readonly string[];
  pendingBg: string;
  pendingText: string;
  danger: string;
  dangerBg: string;
  inviteBg: string;
  inviteBorder: string;
  searchHit: string;
  overlay: string;
  wallpaper: string;
  wallpaperPattern: string;
  bubbleMine: string;
  onBubbleMine: string;
  onBubbleMineMuted: string;
  bubbleMineAccent: string;
  bubbleMineBorder: string;
  readTick: string;
  positive: string;
  authorPeer: string;
  codeBg: string;
  codeFg: string;
  /** The line numbers of a code block. */
  codeLn: string;
  /** The full-screen media gallery. */
  gallery: { bg: string; bar: string; ink: string; inkMuted: string; track: string; thumbBg: string };
}
