import { fromBase64 } from "../base64";
import { pngAddressOf } from "../internal/canvasBitmap";
import type { TextSelection } from "../internal/styledInput/selection";
import type { VideoViewProps } from "../videoView";
import { rendered } from "./rendered";

// Nothing is laid out, scrolled or played in Node, so a test tells the elements what has happened to them.

interface Frame {
  x: number;
  y: number;
  width: number;
  height: number;
}

interface ListProps {
  data: readonly unknown[];
  keyExtractor(item: unknown, index: number): string;
  onViewableItemsChanged(change: { viewableItems: unknown[]; changed: unknown[] }): void;
}

type VideoEvent = Extract<keyof VideoViewProps, `on${string}`>;

/** React's record of a mounted component, as far as it is read here. */
interface Fiber {
  return: Fiber | null;
  stateNode: { current?: Fiber };
  memoizedProps: unknown;
  child: Fiber | null;
  sibling: Fiber | null;
}

export const elementControls = {
  /** Feeds `onLayout`, `measure` and `measureInWindow`. */
  layout(testID: string, { x, y, width, height }: Frame): void {
    const element = elementOf(testID);
    const measures = {
      offsetLeft: x,
      offsetTop: y,
      offsetWidth: width,
      offsetHeight: height,
      clientWidth: width,
      clientHeight: height,
      getBoundingClientRect: () => new DOMRect(x, y, width, height),
    };
    for (const [name, value] of Object.entries(measures)) {
      Object.defineProperty(element, name, { value, configurable: true });
    }
    // Where react-native-web keeps the element's `onLayout`.
    const onLayout = Reflect.get(element, "__reactLayoutHandler");
    rendered(() => onLayout?.({ nativeEvent: { layout: { x, y, width, height } } }));
  },

  canvas: (testID: string) => ({
    png(): Uint8Array {
      const canvas = elementOf(testID).querySelector("canvas");
      if (!canvas) throw new Error(`"${testID}" is no canvas.`);
      return fromBase64(pngAddressOf(canvas).replace(/^.*,/, ""));
    },
  }),

  list: (testID: string) => ({
    setVisible(keys: readonly string[]): void {
      const list = propsAround<ListProps>(testID, "keyExtractor");
      const viewableItems = list.data
        .map((item, index) => ({ item, index, key: list.keyExtractor(item, index), isViewable: true }))
        .filter(({ key }) => keys.includes(key));
      rendered(() => list.onViewableItemsChanged({ viewableItems, changed: viewableItems }));
    },
    scrollTo(offset: number): void {
      const element = elementOf(testID);
      element.scrollTop = offset;
      rendered(() => element.dispatchEvent(new Event("scroll")));
    },
  }),

  /** Replaces the whole text of a field. Without a selection the caret ends up behind it. */
  type(testID: string, text: string, selection?: TextSelection): void {
    const field = elementOf(testID);
    if (!(field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement)) {
      throw new Error(`"${testID}" is no text field.`);
    }
    // Past the setter by which React would take the text for its own.
    Reflect.set(Object.getPrototypeOf(field), "value", text, field);
    field.setSelectionRange(selection?.start ?? text.length, selection?.end ?? text.length);
    rendered(() => field.dispatchEvent(new Event("input", { bubbles: true })));
  },

  video: {
    /** A video without a `testID` of its own answers to "video". */
    fire(testID: string, event: VideoEvent, data?: unknown): void {
      const video = propsAround<Partial<Record<VideoEvent, (data: unknown) => void>>>(testID, "resizeMode");
      rendered(() => video[event]?.(data));
    },
  },
};

function elementOf(testID: string): HTMLElement {
  const element = document.querySelector<HTMLElement>(`[data-testid=${JSON.stringify(testID)}]`);
  if (!element) throw new Error(`Nothing on screen has the testID "${testID}".`);
  return element;
}

/** The present props of the nearest component around the element that has the named one. */
function propsAround<Props>(testID: string, name: string): Props {
  const element = elementOf(testID);
  const key = Object.keys(element).find((candidate) => candidate.startsWith("__reactFiber$")) ?? "";
  let top: Fiber = Reflect.get(element, key);
  while (top.return) top = top.return;
  // React keeps two trees, and the element may point into the outdated one; only the root knows which.
  const props = pathTo(element, top.stateNode.current ?? null)
    ?.map((fiber) => fiber.memoizedProps)
    .findLast((candidate) => typeof candidate === "object" && candidate !== null && name in candidate);
  if (!props) throw new Error(`Nothing around "${testID}" has the prop "${name}".`);
  return props as Props;
}

function pathTo(element: object, first: Fiber | null): Fiber[] | undefined {
  for (let fiber = first; fiber; fiber = fiber.sibling) {
    const below = fiber.stateNode === element ? [] : pathTo(element, fiber.child);
    if (below) return [fiber, ...below];
  }
  return undefined;
}
