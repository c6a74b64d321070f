// The lower part of a conversation, without the conversation: the composer, its bars and its panel.
import { useRef, useState } from "react";
import { createRoot } from "react-dom/client";
import { View } from "react-native";
import { fromMarkdown } from "../../../src/content/richText";
import { registerAllBundles } from "../../../src/foundation/i18n/registerAllBundles";
import { ThemeProvider, useTheme } from "../../../src/foundation/theme";
import { installThemePatches } from "../../../src/foundation/theme/installThemePatches";
import { setString } from "../../../src/platform/clipboard";
import { SafeAreaProvider } from "../../../src/platform/safeArea";
import { ChatInputPanel } from "../../../src/thread/composer/ChatInputPanel";
import type { ComposerHandle } from "../../../src/thread/composer/composerProps";
import { rememberCopy } from "../../../src/thread/composer/draft/richPaste";
import { initDevicePerformance } from "../../../src/uikit/device/devicePerformance";
import { EmojiPanel } from "../../../src/uikit/emoji/EmojiPanel";

/**
 * Nine candidates for a mention. The first has a Cyrillic name and a Latin user name, so she can
 * be looked for in either script.
 */
const PEOPLE = [
  { userId: "u-anna", name: "Анна Орлова", userName: "anna" },
  ...Array.from({ length: 8 }, (_, n) => ({ userId: `u${n}`, name: `Гость ${n}`, userName: `guest${n}` })),
];

/**
 * Filled by onSend in the order of sending. Nothing here empties it, so later tests on the same
 * page see the earlier entries too.
 */
export const sent: string[] = [];

/** As the message menu does. */
export function copyMessage(markdown: string): void {
  // The clipboard gets the plain body alone. The formatting is handed to rememberCopy together
  // with that same body, so a paste can get it back only from there.
  const rich = fromMarkdown(markdown);
  rememberCopy({ plain: rich.body, rich });
  setString(rich.body);
}

function Thread() {
  const [draft, setDraft] = useState("");
  // One flag feeds the panel below, stickerPanelOpen and keyboardOpen, so these three cannot
  // disagree.
  const [isPanelOpen, setPanelOpen] = useState(false);
  // The way for a picked emoji to reach the composer. It goes through insertText and not through
  // setDraft, which leaves the place of insertion to the composer.
  const composer = useRef<ComposerHandle>(null);
  const { colors } = useTheme();
  return (
    <View style={{ flex: 1, justifyContent: "flex-end", backgroundColor: colors.wallpaper }}>
      <ChatInputPanel
        ref={composer}
        draft={draft}
        onDraftChange={setDraft}
        onSend={(text) => {
          // The draft lives in this component, so the sent text would stay in the field if it were
          // not cleared here.
          sent.push(text);
          setDraft("");
        }}
        sending={false}
        editTarget={null}
        onCancelEdit={() => {}}
        replyTarget={null}
        replyAuthorName=""
        onCancelReply={() => {}}
        keyboardOpen={isPanelOpen}
        mentionCandidates={PEOPLE}
        hasAttachments={false}
        stickerPanelOpen={isPanelOpen}
        onStickerPanelChange={setPanelOpen}
      />
      {isPanelOpen && (
        <View style={{ height: 320, backgroundColor: colors.surface }}>
          <EmojiPanel onPick={(emoji) => composer.current?.insertText(emoji)} />
        </View>
      )}
    </View>
  );
}

// Rendering starts on import, so the texts, theme patches and device class have to be set up
// before the call below.
registerAllBundles();
installThemePatches();
initDevicePerformance();
createRoot(document.querySelector("#root") ?? document.body).render(
  <ThemeProvider>
    <SafeAreaProvider>
      <Thread />
    </SafeAreaProvider>
  </ThemeProvider>,
);
