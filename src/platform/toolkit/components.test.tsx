/*
 * Renders the toolkit's components into a test page and checks what reaches the DOM or the app's
 * handlers. The test platform plays the device: it sets the font scale and insets, presses back,
 * and fires layout, list, typing and video events. That platform is shared by the tests, so it is
 * reset after each of them, together with the spies.
 */
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { Alert, BackHandler, FlatList, Image, Modal, Pressable, Text, TextInput, View } from "react-native";
import { afterEach, describe, expect, it, vi } from "vitest";
import { cacheDir } from "../files";
import { createNavigationContainerRef, createStackNavigator, NavigationContainer } from "../navigation";
import { putWindowsAway } from "../openWindows";
import { SafeAreaProvider, useSafeAreaInsets } from "../safeArea";
import { testPlatform as t } from "../testing";
import { VideoView } from "../videoView";

const Empty = () => null;
const Top = () => <Text>{useSafeAreaInsets().top}</Text>;

afterEach(() => {
  t.reset();
  vi.restoreAllMocks();
});

describe("the font scale", () => {
  it.each([
    ["in full without a limit", {}, "20px", "40px"],
    ["up to the limit", { maxFontSizeMultiplier: 1.5 }, "15px", "30px"],
    ["in full with the limit 0", { maxFontSizeMultiplier: 0 }, "20px", "40px"],
    ["not where it is forbidden", { allowFontScaling: false }, "10px", "20px"],
  ])("applies %s, to a text, its spans and a field", (_, props, fontSize, lineHeight) => {
    // At scale 2 the size 10 becomes 20 and the line height 20 becomes 40; a limit of 1.5 gives 15
    // and 30 instead.
    const style = { fontSize: 10, lineHeight: 20 };
    render(
      <>
        <Text testID="sized" style={style} {...props}>
          <Text testID="sized" style={style} />
          <Text testID="inheriting" />
        </Text>
        <TextInput testID="sized" style={style} {...props} />
      </>,
    );
    // The scale changes after the first render, so this also proves that mounted texts and fields
    // follow the setting.
    t.window.set({ fontScale: 2 });
    // Three elements carry this id: the outer text, the span with a size of its own, which takes
    // the limit from the text around it, and the field.
    for (const { style } of screen.getAllByTestId("sized")) {
      expect([style.fontSize, style.lineHeight]).toEqual([fontSize, lineHeight]);
    }
    // The span inherits the size of its parent, which is scaled already; an inline size here would
    // replace that one.
    expect(screen.getByTestId("inheriting").style.fontSize).toBe("");
  });
});

it("a name in any script stays at the left of its line, unless it is centred", () => {
  render(
    <>
      <Text numberOfLines={1}>דוד כהן</Text>
      <Text numberOfLines={1} style={{ textAlign: "center" }}>
        محمد علي
      </Text>
    </>,
  );
  // The computed style is read because the alignment may come from a class as well as from an
  // inline style.
  const sides = ["דוד כהן", "محمد علي"].map((name) => getComputedStyle(screen.getByText(name)).textAlign);
  expect(sides).toEqual(["left", "center"]);
});

it("accessibility props reach the page as roles, names and states, without a warning", () => {
  // The spies are set before the render, since unknown props and invalid attributes are complained
  // about while rendering.
  const complaints = [vi.spyOn(console, "warn"), vi.spyOn(console, "error")];
  render(
    <View accessible accessibilityViewIsModal accessibilityActions={[{ name: "activate" }]}>
      <Pressable
        accessibilityRole="switch"
        accessibilityLabel="Sound"
        accessibilityState={{ checked: true }}
      />
      <Pressable accessibilityRole="imagebutton" accessibilityLabel="Photo" />
      <View importantForAccessibility="no-hide-descendants">
        <Text accessibilityRole="header">Decoration</Text>
      </View>
      <Text accessibilityRole="header" accessibilityElementsHidden>
        Prompt
      </Text>
    </View>,
  );
  // `getByRole` throws when nothing matches, so these two lookups are assertions in themselves.
  screen.getByRole("switch", { name: "Sound", checked: true });
  screen.getByRole("button", { name: "Photo" });
  // Role queries skip what is hidden from assistive technology: one header is hidden by its
  // parent, the other by its own prop.
  expect(screen.queryByRole("heading")).toBeNull();
  for (const complaint of complaints) expect(complaint).not.toHaveBeenCalled();
});

describe("back", () => {
  it("goes to the innermost open modal alone, once for an Escape", () => {
    // The three counts below stand in this order, so [0, 1, 0] means that neither the outer modal
    // nor the invisible one was asked to close.
    const [outer, inner, hidden] = [vi.fn(), vi.fn(), vi.fn()];
    render(
      <Modal onRequestClose={outer}>
        <Modal onRequestClose={inner} />
        <Modal visible={false} onRequestClose={hidden} />
      </Modal>,
    );
    fireEvent.keyDown(document.body, { key: "Escape" });
    expect([outer, inner, hidden].map(({ mock }) => mock.calls.length)).toEqual([0, 1, 0]);
  });

  it("leaves a screen only when no listener takes it, however old", () => {
    const Stack = createStackNavigator();
    const navigator = createNavigationContainerRef<{ list: undefined; chat: undefined }>();
    // Registered before the navigator mounts, so it is the older one; it must still be asked
    // before the screen is popped.
    const listener = BackHandler.addEventListener("hardwareBackPress", () => true);
    render(
      <NavigationContainer ref={navigator}>
        <Stack.Navigator screenOptions={{ animation: "none" }}>
          <Stack.Screen name="list" component={Empty} />
          <Stack.Screen name="chat" component={Empty} />
        </Stack.Navigator>
      </NavigationContainer>,
    );
    act(() => navigator.navigate("chat"));
    t.back();
    expect(navigator.getCurrentRoute()?.name).toBe("chat");
    listener.remove();
    // The array is evaluated from left to right: the first back pops "chat" and is taken, the
    // route is then "list", and the second back finds nothing left to pop.
    expect([t.back(), navigator.getCurrentRoute()?.name, t.back()]).toEqual([true, "list", false]);
  });
});

it("an image whose file is gone reports an error", async () => {
  const onError = vi.fn();
  render(<Image source={{ uri: `file://${cacheDir}/gone.jpg` }} onError={onError} />);
  // The failure arrives asynchronously, hence the wait; it must be reported exactly once.
  await waitFor(() => expect(onError).toHaveBeenCalledOnce());
});

describe("a test plays", () => {
  it("the insets", () => {
    render(
      <SafeAreaProvider>
        <Top />
      </SafeAreaProvider>,
    );
    t.window.set({ insets: { top: 47, right: 0, bottom: 34, left: 0 } });
    screen.getByText("47");
  });

  it("layout, visible rows, typing and video events, to the props of the latest render", () => {
    // One spy receives all four kinds of event, so the final comparison checks their order as well
    // as their values.
    const heard = vi.fn();
    const page = (rows: string[]) => (
      <View testID="box" onLayout={({ nativeEvent }) => heard(nativeEvent.layout.width)}>
        <FlatList
          testID="list"
          data={rows}
          keyExtractor={(row) => row}
          renderItem={() => null}
          onViewableItemsChanged={onViewable}
        />
        <TextInput testID="field" value="" onChangeText={heard} />
        <VideoView source="/a.mp4" paused resizeMode="cover" onEnd={() => heard(rows.length)} />
      </View>
    );
    // Declared outside `page` so that both renders pass the same function; a FlatList does not
    // accept a changed `onViewableItemsChanged`.
    const onViewable = ({ viewableItems }: { viewableItems: { item: string }[] }) =>
      heard(viewableItems.map(({ item }) => item));
    // The second render has two rows. Events played afterwards must use its props: "b" is found
    // only in the new data, and `onEnd` reports 2, not 1.
    render(page(["a"])).rerender(page(["a", "b"]));
    t.layout("box", { x: 0, y: 0, width: 200, height: 50 });
    t.list("list").setVisible(["b"]);
    t.type("field", "hi");
    t.video.fire("video", "onEnd");
    expect(heard.mock.calls).toEqual([[200], [["b"]], ["hi"], [2]]);
  });
});

it("what opens over a cleared screen waits, unless the user has touched that", () => {
  const openWindow = (title: string) =>
    render(
      <Modal>
        <Text>{title}</Text>
      </Modal>,
    );
  // A window that was put away stays in the document, so its text is still found; the inherited
  // visibility tells whether it shows. Alerts come from the test platform's own list.
  const shown = () => [
    ...screen.getAllByText(/window$/).filter((text) => getComputedStyle(text).visibility !== "hidden"),
    ...alerts.shown,
  ];
  const { alerts } = t;

  // From here on, whatever opens has to wait, until the first touch or until `bringBack` is
  // called.
  const bringBack = putWindowsAway({ untilTouched: true });
  openWindow("late window");
  Alert.alert("late alert");
  expect(shown()).toEqual([]);

  // The click counts as the user's touch: what opens next was asked for and shows at once, while
  // the two late ones go on waiting.
  fireEvent.click(document.body);
  openWindow("asked window");
  Alert.alert("asked alert");
  expect(shown()).toMatchObject([{ textContent: "asked window" }, { title: "asked alert" }]);
  bringBack();
  // Both windows and both alerts are there now, so the waiting ones were kept and not dropped.
  expect(shown()).toHaveLength(4);
});
