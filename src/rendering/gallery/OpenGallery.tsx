/*
 * Runs one opening of the full-screen gallery in a modal: the media hook gives the index and the
 * current position, and the message found there decides which bars, caption, video controls and
 * layers surround the pager. The key of the current entry ties playback and the open layer to
 * their page. Taps and steps back are decided here, since they depend on the state of several
 * hooks at once. A position below zero closes the gallery.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { type ChatMessage, isMediaGone } from "../../chatdata/model/message";
import { useAuthorName } from "../../chats/contacts/useAuthorName";
import { formatWhen } from "../../foundation/format/dates";
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { StatusBar, Text, View } from "../../foundation/trackedToolkit";
import { downloadMedia } from "../../media/download/download";
import { setTimer } from "../../platform/clock";
import { keepOwnScale } from "../../platform/ownScale";
import type { ZoomHandle } from "../../platform/zoom";
import { AppModal } from "../../uikit/modals/AppModal";
import { isMediaReady, isVideo } from "../media/mediaFacts";
import { needsDownload } from "../media/mediaStatus";
import { viewerBackAction } from "../media/viewerZoom";
import { RichText } from "../richText/RichText";
import { GalleryMenu } from "./GalleryMenu";
import { statedFrame } from "./GalleryPage";
import { GalleryPager } from "./GalleryPager";
import { GalleryBottomBar, GalleryTopBar } from "./galleryBars";
import { galleryCounter, galleryKey } from "./galleryIndex";
import type { GalleryHost, OpenGalleryProps } from "./galleryProps";
import { ThumbStrip } from "./ThumbStrip";
import { type ReactionLayer, useGalleryReactions } from "./useGalleryReactions";
import { useMediaGallery } from "./useMediaGallery";
import { usePagePlayback } from "./usePagePlayback";
import { VideoRow } from "./VideoRow";

const BARS_HIDE_MS = 3000;
const NOTICE_MS = 2000;
const CAPTION_LINES = 4;

export function OpenGallery({ start, ...host }: OpenGalleryProps) {
  const styles = useStyles();
  const { scheme } = useTheme();
  const gallery = useMediaGallery(host.conversationId, start);
  const { index = [], current, messageAt } = gallery;
  const message = messageAt(current);
  // Taken from the index and not from the message, so a page has its key even before its row is
  // loaded.
  const pageKey = index[current] && galleryKey(index[current]);

  const pager = useRef<ZoomHandle>(null);
  const nameOf = useAuthorName(host.conversationId, host.chatTitle);
  const playback = usePagePlayback(pageKey, statedFrame(message));
  const { fullscreen } = playback;
  const [hasBars, setHasBars] = useBars(fullscreen, playback.paused);
  const [layer, setLayer] = usePageLayer(pageKey);
  const [notice, showNotice] = useNotice();
  // The menu is drawn by this component, so the hook is told of no layer while the menu is open.
  const reactions = useGalleryReactions({
    host,
    message,
    nameOf,
    layer: layer === "menu" ? undefined : layer,
    setLayer,
  });
  useLayoutEffect(keepOwnScale, []);
  useAutoDownload(message);
  useCloseWhen(current < 0, host.onClose);

  // False until the file is ready, so a video that still has to be downloaded gets no controls,
  // and a tap on it never toggles playback.
  const hasVideo = message !== undefined && isVideo(message) && isMediaReady(message);
  const videoRow = hasVideo && <VideoRow playback={playback} />;
  // Undefined until the message is loaded, which also disables the menu button. A gallery of one
  // item has no counter, and the filter drops it together with its separator.
  const heading = message && {
    author: nameOf(message.senderId),
    subtitle: [formatWhen(message.sentAt), galleryCounter(current, index.length)].filter(Boolean).join(" · "),
  };

  // The download comes first, because without the file there is nothing to play. A photo, or a
  // video in full screen, then toggles the bars. A video outside full screen is paused or resumed,
  // and its bars are brought back so that the controls are in reach.
  function tap() {
    if (message && needsDownload(message)) void downloadMedia(message);
    else if (fullscreen || !hasVideo) setHasBars(!hasBars);
    else {
      playback.togglePaused();
      setHasBars(true);
    }
  }

  // Undoes one thing at a time: an open layer, then full screen or zoom as viewerBackAction
  // decides, and only then the gallery itself. The scale counts as 1 while there is no pager, as
  // with an empty index.
  function goBack() {
    const action = viewerBackAction({ scale: pager.current?.getScale() ?? 1, fullscreen });
    if (layer) setLayer(undefined);
    else if (action === "exitFullscreen") playback.setFullscreen(false);
    else if (action === "resetZoom") pager.current?.resetZoom(true);
    else host.onClose();
  }

  return (
    <AppModal visible transparent label={t("sharedMedia.tab.media")} onRequestClose={goBack}>
      <View style={styles.gallery} testID="gallery">
        <StatusBar barStyle={scheme === "dark" ? "light-content" : "dark-content"} />
        <GalleryPager ref={pager} gallery={gallery} playback={playback} onTap={tap} onClose={host.onClose} />
        {hasBars && !fullscreen && (
          <GalleryTopBar heading={heading} onClose={host.onClose} onMenu={() => setLayer("menu")} />
        )}
        {hasBars && index.length > 0 && (
          <GalleryBottomBar>
            {!fullscreen && reactions.row}
            {!fullscreen && message?.body ? <Caption message={message} host={host} /> : null}
            {videoRow}
            {!fullscreen && index.length > 1 && (
              <ThumbStrip
                index={index}
                current={current}
                messageAt={messageAt}
                onSelect={gallery.goTo}
                onVisible={gallery.ensureAround}
              />
            )}
          </GalleryBottomBar>
        )}
        {notice !== undefined && (
          <Text role="status" style={styles.notice}>
            {notice}
          </Text>
        )}
        {reactions.layer}
        {layer === "menu" && message && (
          <GalleryMenu
            message={message}
            host={host}
            onClose={() => setLayer(undefined)}
            onNotice={showNotice}
          />
        )}
      </View>
    </AppModal>
  );
}

function Caption({ message, host }: { message: ChatMessage; host: GalleryHost }) {
  const { ink } = useTheme().colors.gallery;
  // The gallery closes too, or its modal would stay on top of what the host shows for the mention.
  function openMention(userId: string) {
    host.onMentionPress(userId);
    host.onClose();
  }
  return (
    <View style={useStyles().caption}>
      <RichText
        body={message.body}
        entities={message.entities}
        color={ink}
        size={fontSize.sm}
        numberOfLines={CAPTION_LINES}
        onMentionPress={openMention}
      />
    </View>
  );
}

/** The bars show on entering and on leaving full screen, and there hide by themselves while the video plays. */
function useBars(fullscreen: boolean, paused: boolean) {
  // The mode is stored beside the visibility, so that a change of mode can be noticed during
  // render.
  const [bars, setBars] = useState({ fullscreen, shown: true });
  // Set during render, so React starts over before anything is drawn with the old value. The
  // stored mode then matches, which keeps this from repeating.
  if (bars.fullscreen !== fullscreen) setBars({ fullscreen, shown: true });
  const hidesSoon = fullscreen && bars.shown && !paused;
  // The returned function cancels the timer: a pause after 2 seconds stops the hiding, and playing
  // on starts a full 3 seconds again. Other renders leave the count alone, as only hidesSoon is a
  // dependency.
  useEffect(() => {
    if (hidesSoon) return setTimer(() => setBars({ fullscreen: true, shown: false }), BARS_HIDE_MS);
  }, [hidesSoon]);
  return [bars.shown, (shown: boolean) => setBars({ fullscreen, shown })] as const;
}

/** A layer belongs to the page that it was opened on, so that it never acts on another message. */
function usePageLayer(pageKey: string | undefined) {
  const [opened, setOpened] = useState<{ pageKey?: string; layer?: "menu" | ReactionLayer }>({});
  // If the menu was opened on one message and the page then turns, the keys differ and the menu
  // goes within the same render, before it can be drawn for the next message.
  if (opened.layer && opened.pageKey !== pageKey) setOpened({});
  return [opened.layer, (layer: typeof opened.layer) => setOpened({ pageKey, layer })] as const;
}

function useNotice() {
  // The text is wrapped in an object so that the same notice shown twice is a new state, which
  // restarts the 2 seconds. An equal string would change nothing.
  const [notice, setNotice] = useState<{ text: string }>();
  useEffect(() => notice && setTimer(() => setNotice(undefined), NOTICE_MS), [notice]);
  return [notice?.text, (text: string) => setNotice({ text })] as const;
}

/** What comes on screen is fetched whatever its size, but only once for each opening: after that, by a tap. */
function useAutoDownload(message: ChatMessage | undefined): void {
  // Held in state only for its stable identity; adding a key needs no render. Each opening mounts
  // the component anew and so starts with an empty set.
  const [asked] = useState(() => new Set<string>());
  useEffect(() => {
    if (!message?.media || asked.has(galleryKey(message))) return;
    // Returns without noting the key, so a download that was already running here and fails later
    // is still asked for once.
    if (message.mediaState === "downloading" || isMediaGone(message.mediaState) || isMediaReady(message))
      return;
    // Noted before the call, because the download's progress brings new message objects and runs
    // this effect again.
    asked.add(galleryKey(message));
    void downloadMedia(message);
  }, [asked, message]);
}

function useCloseWhen(isEmptied: boolean, onClose: () => void): void {
  // Calls the latest onClose without making it a dependency, so a new callback from the parent
  // can't trigger a second close.
  const close = useEffectEvent(onClose);
  useEffect(() => {
    if (isEmptied) close();
  }, [isEmptied]);
}

/**
 * The notice lets touches through, so the page under it can still be swiped and tapped.
 */
const useStyles = makeStyles(({ colors: { gallery } }) => ({
  gallery: { flex: 1, overflow: "hidden" },
  // The limit of lines holds for each paragraph, and a caption may have many.
  caption: { maxHeight: 160, overflow: "hidden", paddingHorizontal: spacing.lg },
  notice: {
    position: "absolute",
    top: "45%",
    alignSelf: "center",
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
    borderRadius: radius.lg,
    backgroundColor: gallery.bar,
    color: gallery.ink,
    fontSize: fontSize.sm,
    pointerEvents: "none",
  },
}));
