/*
 * Draws the list rows for shared files and shared links, both on `ListRow` with the press handlers
 * passed straight through. A file row gathers its name, facts and transfer state from the message;
 * a link row gets its links from the caller and takes only the text from the message.
 */
import { type ChatMessage, isMediaGone } from "../../chatdata/model/message";
import { messageMediaKind } from "../../chatdata/previews/messagePreview";
import { formatBytes } from "../../foundation/format/bytes";
import { formatCallDate } from "../../foundation/format/dates";
import { t } from "../../foundation/i18n/translate";
import { useTheme } from "../../foundation/theme";
import { mediaGoneLabel } from "../../uikit/indicators/mediaGoneLabel";
import { IconAudio, IconDownload, IconFile, IconLink, IconTile, ListRow } from "../../uikit/UiKit";
import { isMediaReady, stated } from "../media/mediaFacts";
import { useMediaFilesCheck } from "../media/mediaFilesCheck";
import { useFileName } from "../media/mediaStatus";
import { TransferRing } from "../media/TransferRing";
import { linkHost } from "./links";

interface RowProps {
  message: ChatMessage;
  onPress(): void;
  onLongPress(): void;
}

export function SharedFileRow({ message, ...presses }: RowProps) {
  const { colors } = useTheme();
  useMediaFilesCheck([message]);
  const { media, mediaState, sentAt } = message;
  const isAudio = messageMediaKind(message) === "audio";
  const size = stated(media?.size);
  // Missing facts are falsy and fall out before joining, so a file of unknown size that is not
  // gone shows its date alone. A size of 0 is left out too.
  const facts = [mediaGoneLabel(mediaState), size && formatBytes(size), formatCallDate(sentAt)];
  // A file that is ready or gone has nothing to fetch, so it gets no download icon. The ring is
  // chosen first, whatever this says.
  const isSettled = isMediaReady(message) || isMediaGone(mediaState);
  return (
    <ListRow
      {...presses}
      variant="flat"
      title={useFileName(message) || t(isAudio ? "chats.preview.audio" : "chats.preview.file")}
      titleLines={2}
      subtitle={facts.filter(Boolean).join(" · ")}
      left={
        <IconTile Icon={isAudio ? IconAudio : IconFile} color={colors.brandSoft} iconColor={colors.brand} />
      }
      right={
        mediaState === "downloading" ? (
          <TransferRing message={message} size={26} color={colors.brand} trackColor={colors.surfaceMuted} />
        ) : (
          !isSettled && <IconDownload color={colors.muted} size={20} />
        )
      }
    />
  );
}

export function SharedLinkRow({ message, links, ...presses }: RowProps & { links: readonly string[] }) {
  const { colors } = useTheme();
  // Only the first link is named; three links on a.org, b.org and c.org give "a.org · +2". The
  // subtitle folds line breaks and runs of spaces in the body into single spaces, and a blank body
  // gives way to the full first address.
  const [main = "", ...others] = links;
  return (
    <ListRow
      {...presses}
      variant="flat"
      title={others.length > 0 ? `${linkHost(main)} · +${others.length}` : linkHost(main)}
      subtitle={message.body.replace(/\s+/g, " ").trim() || main}
      left={<IconTile Icon={IconLink} color={colors.ctaSoft} iconColor={colors.cta} />}
    />
  );
}
