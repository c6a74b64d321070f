/*
 * Mounts a small page of platform components and keeps what their callbacks report, so that a test
 * can act on the page and then read the record. Page and Composer serve the standing tests of
 * text, dialogs and input. Showing a picture or playing a video renders into the same root and
 * takes that page's place, so the composer is gone afterwards. Files that are to be shown are
 * first written to the cache folder, which is made beforehand.
 */
import { useRef, useState } from "react";
import { createRoot } from "react-dom/client";
import { BackHandler, Image, Modal, Pressable, Text, View } from "react-native";
import { createSurface } from "../../../src/platform/canvas";
import { viewFile } from "../../../src/platform/documents";
import { cacheDir, mkdir, writeBytes } from "../../../src/platform/files";
import { resizeImage } from "../../../src/platform/images";
import { StyledTextInput, type StyledTextInputHandle } from "../../../src/platform/styledTextInput";
import { VideoView } from "../../../src/platform/videoView";

export { Alert, Keyboard, Share } from "react-native";
export { YandexAuth } from "../../../src/platform/identityProviders";
export { Permissions } from "../../../src/platform/permissions";
export { getAllContacts } from "../../../src/platform/phoneBook";

/** What the page's callbacks were told, oldest first. */
export const heard: unknown[] = [];
/**
 * A mirror of the composer for tests. The selection is kept here and not in React state, so moving
 * the cursor does not draw the input again.
 */
export const composer = { draft: "", selection: { start: 0, end: 0 } };

const root = createRoot(document.querySelector("#root") ?? document.body);
root.render(<Page />);
// push returns the new length, which is at least 1, so the handler always answers true: the press
// is dealt with and goes no further.
BackHandler.addEventListener("hardwareBackPress", () => heard.push("back") > 0);

export async function showPicture(): Promise<void> {
  await mkdir(cacheDir);
  await writeBytes(`${cacheDir}/large.jpg`, await createSurface(400, 200).jpeg(80));
  // The source is 400 by 200, twice as wide as high, while the bounds are square. The width heard
  // on load is that of the resized file.
  const { uri } = await resizeImage(`${cacheDir}/large.jpg`, 100, 100, "JPEG", 80);
  root.render(<Image source={{ uri }} onLoad={({ nativeEvent }) => heard.push(nativeEvent.source.width)} />);
}

export async function viewText(bytes: number[]): Promise<void> {
  await mkdir(cacheDir);
  // Taking bytes and not a string lets a test choose the encoding of the text.
  await writeBytes(`${cacheDir}/note.txt`, new Uint8Array(bytes));
  await viewFile(`${cacheDir}/note.txt`, "text/plain");
}

export async function playVideo(repeat = false): Promise<void> {
  const recorder = new MediaRecorder(
    await navigator.mediaDevices.getUserMedia({ video: { width: 320, height: 240 } }),
    {
      mimeType: "video/webm",
    },
  );
  // The handler is in place before the recording starts. The first piece comes after about half a
  // second and carries the header of the file, so it can be played by itself.
  const { data } = await new Promise<BlobEvent>((resolve) => {
    recorder.ondataavailable = resolve;
    recorder.start(500);
  });
  // Stopping hands over one more piece, but the promise is already settled and ignores it.
  recorder.stop();
  const path = `${cacheDir}/clip.webm`;
  await mkdir(cacheDir);
  await writeBytes(path, new Uint8Array(await data.arrayBuffer()));
  root.render(
    <VideoView
      source={path}
      paused={false}
      repeat={repeat}
      resizeMode="cover"
      onLoad={({ naturalSize }) => heard.push(naturalSize.width)}
      onPausedChange={(paused) => heard.push({ paused })}
      onEnd={() => heard.push("ended")}
      onError={(error) => heard.push(error.message)}
    />,
  );
}

function Page() {
  const [isOpen, setOpen] = useState(false);
  // The capped text may grow to 1.3 times its size, from 20 to 26, however large the system's font
  // scale is.
  return (
    <View style={{ flex: 1, padding: 16, gap: 16 }}>
      <Text style={{ fontSize: 20 }} maxFontSizeMultiplier={1.3}>
        Capped
      </Text>
      <Button name="Open" onPress={() => setOpen(true)} />
      <Composer />
      <Modal visible={isOpen} onRequestClose={() => setOpen(false)}>
        <Button name="Inside" onPress={() => heard.push("inside")} />
      </Modal>
    </View>
  );
}

function Composer() {
  const input = useRef<StyledTextInputHandle>(null);
  const [draft, setDraft] = useState("");
  // Set during the render, so a test reads the draft as it was last drawn.
  composer.draft = draft;
  // The text replaces the selection, or goes in at the cursor if nothing is selected: with "abcd"
  // and a selection from 1 to 3, "X" gives "aXd".
  const insert = (text: string) =>
    setDraft(draft.slice(0, composer.selection.start) + text + draft.slice(composer.selection.end));
  // The group in the split pattern keeps the matches, and they land on odd indexes: "a *b* c"
  // becomes "a ", "*b*" and " c", and the middle one is bold. The asterisks stay, so the pieces
  // still add up to the draft.
  return (
    <>
      <StyledTextInput
        ref={input}
        placeholder="Message"
        style={{ fontSize: 16, minHeight: 44, maxHeight: 120 }}
        onChangeText={setDraft}
        onSelectionChange={(selection) => Object.assign(composer, { selection })}
      >
        {draft.split(/(\*[^*]+\*)/).map((piece, index) => (
          <Text key={index} style={index % 2 === 1 && { fontWeight: "700" }}>
            {piece}
          </Text>
        ))}
      </StyledTextInput>
      <Button name="Emoji" onPress={() => insert("😀")} />
      <Button name="Send" onPress={() => setDraft("")} />
      <Button name="Blur" onPress={() => input.current?.blur()} />
      <Button name="Focus" onPress={() => input.current?.focus()} />
    </>
  );
}

function Button({ name, onPress }: { name: string; onPress(): void }) {
  return (
    <Pressable accessibilityRole="button" onPress={onPress}>
      <Text>{name}</Text>
    </Pressable>
  );
}
