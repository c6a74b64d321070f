/*
 * Lets the user zoom and pan content, either a single surface or a pager that keeps a few
 * neighbouring pages mounted. Both get their gestures from one hook, which attaches a zoom area to
 * the outer element and hands back a stable handle. In the pager, drags come back as callbacks:
 * vertical ones go to the caller, sideways ones move a track that holds all mounted pages. The
 * index in state decides where each page stands, and the track's own offset returns to 0 after
 * every sideways drag.
 */
import {
  type CSSProperties,
  type ReactNode,
  type RefAttributes,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import type { Drag } from "./internal/zoom/gestures";
import { attachZoomArea, setTransform, type ZoomArea, type ZoomAreaOptions } from "./internal/zoom/zoomArea";

export type { Box, Point, ZoomRules, ZoomState } from "./internal/zoom/geometry";

export interface ZoomHandle {
  resetZoom(animated: boolean): void;
  getScale(): number;
  /** For the pager only, which does not report the move as a change of page. */
  goTo(index: number): void;
}

/**
 * The pager supplies both drag callbacks itself, so callers cannot pass them.
 */
type ZoomProps = Omit<ZoomAreaOptions, "onDrag" | "onDragEnd"> & RefAttributes<ZoomHandle>;

export interface ZoomPagerProps extends ZoomProps {
  items: ArrayLike<unknown>;
  itemKey(index: number): string;
  initialIndex: number;
  renderPage(index: number): ReactNode;
  pagesKept: number;
  onPageChange(index: number): void;
  onVerticalPull(pull: { distance: number; released: boolean }): void;
}

const PAGE_GAP_PX = 16;
/** A swipe turns the page when it has crossed this share of the width, or is as fast as a fling. */
const TURN_SHARE = 0.25;
const FLING_PX_PER_MS = 0.4;
/** Where there is no further page, the content follows the finger this reluctantly. */
const EDGE_RESISTANCE = 0.3;

const STEP_BY_KEY: Partial<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 };

const FILL: CSSProperties = { position: "absolute", inset: 0, display: "flex", flexDirection: "column" };
/**
 * Without `touchAction: "none"` the browser would pan or zoom by itself and cancel the pointer
 * events.
 */
const AREA: CSSProperties = { ...FILL, overflow: "hidden", touchAction: "none", userSelect: "none" };

export function ZoomSurface({ ref, children, ...options }: ZoomProps & { children: ReactNode }) {
  const { area, content, handle } = useZoomArea(options);
  useImperativeHandle(ref, () => ({ ...handle, goTo() {} }), [handle]);
  return (
    <div ref={area} style={AREA} data-testid="zoom-surface">
      <div ref={content} style={FILL}>
        {children}
      </div>
    </div>
  );
}

/** Shows one page at a time. An arrow key or a sideways swipe turns it; when it is zoomed, every drag pans. */
export function ZoomPager({
  ref,
  items,
  itemKey,
  initialIndex,
  renderPage,
  pagesKept,
  ...props
}: ZoomPagerProps) {
  const [wanted, setWanted] = useState(initialIndex);
  // When the list shrinks, the last page shows: a wanted 5 of 3 items gives 2. An empty list gives
  // -1, for which no page exists.
  const index = Math.min(wanted, items.length - 1);
  const track = useRef<HTMLDivElement>(null);
  const { area, content, handle } = useZoomArea({ ...props, onDrag, onDragEnd });
  useImperativeHandle(ref, () => ({ ...handle, goTo: setWanted }), [handle]);

  const shownKey = index < 0 ? undefined : itemKey(index);
  // Depends on the key, so another item at the same index resets the zoom too. It must stay below
  // `useZoomArea`, whose layout effect attaches the area first.
  useLayoutEffect(() => {
    if (shownKey !== undefined) handle.resetZoom(false);
  }, [handle, shownKey]);

  const exists = (page: number) => page >= 0 && page < items.length;
  // Dragging right (positive x) leads to the page before, dragging left to the one after.
  const towards = ({ total }: Drag) => index - Math.sign(total.x);

  function turnTo(page: number): void {
    setWanted(page);
    props.onPageChange(page);
  }

  // An effect event sees the current index and items, although the listener is added just once.
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const step = STEP_BY_KEY[event.key];
    if (step && exists(index + step) && isMeantFor(area.current, event)) turnTo(index + step);
  });
  useEffect(() => {
    window.addEventListener("keydown", onKeyDown);
    return () => window.removeEventListener("keydown", onKeyDown);
  }, []);

  function slideTo(offset: number, animated: boolean): void {
    if (track.current) setTransform(track.current, `translateX(${offset}px)`, animated);
  }

  function onDrag(drag: Drag): void {
    if (drag.axis === "y") props.onVerticalPull({ distance: drag.total.y, released: false });
    else slideTo(drag.total.x * (exists(towards(drag)) ? 1 : EDGE_RESISTANCE), false);
  }

  function onDragEnd(drag: Drag, completed: boolean): void {
    if (drag.axis === "y") {
      // A drag that was broken off reports a distance of 0, so the caller can tell it from a real
      // release.
      props.onVerticalPull({ distance: completed ? drag.total.y : 0, released: true });
      return;
    }
    const width = area.current?.offsetWidth ?? 0;
    const next = towards(drag);
    if (completed && exists(next) && turnsPage(drag, width)) {
      // The DOM must hold the new page positions before the track moves, hence the synchronous
      // render. `index` in this closure is still the old page afterwards, and the next line counts
      // on that. With a width of 400, a drag of -150 from page 2 to 3 sets the track to -150 + 416
      // = 266, just where page 3 was already seen.
      flushSync(() => turnTo(next));
      // The pages now stand around the new one, so the track glides home from where the finger left them.
      slideTo(drag.total.x + (next - index) * (width + PAGE_GAP_PX), false);
      // Reading the layout makes the browser apply that offset. Otherwise it would merge with the
      // 0 below, and nothing would glide.
      track.current?.getBoundingClientRect();
    }
    slideTo(0, true);
  }

  // With 3 pages kept, index 0 gives -1, 0 and 1, of which the filter leaves 0 and 1. An even
  // number keeps one more page before than after.
  const first = index - Math.floor(pagesKept / 2);
  const pages = Array.from({ length: pagesKept }, (_, n) => first + n).filter(exists);
  return (
    <div ref={area} style={AREA} data-testid="zoom-pager">
      <div ref={track} style={FILL}>
        {pages.map((page) => (
          <div
            key={itemKey(page)}
            aria-hidden={page !== index}
            style={{ ...FILL, translate: `calc(${page - index} * (100% + ${PAGE_GAP_PX}px))` }}
          >
            <div ref={page === index ? content : undefined} style={FILL}>
              {renderPage(page)}
            </div>
          </div>
        ))}
      </div>
    </div>
  );
}

/** A field, a control that has used the key, and a window on top keep their arrows. */
function isMeantFor(area: Element | null, { target, altKey, defaultPrevented }: KeyboardEvent): boolean {
  if (altKey || defaultPrevented || !(target instanceof Element)) return false;
  // An input never contains the area, so its arrows stay its own. A dialog passes the key on only
  // if the pager is inside it.
  return target.closest("input, dialog, [aria-modal]")?.contains(area) ?? true;
}

/**
 * The speed counts only in the direction of the drag, so flicking back does not turn the page. At
 * a width of 400, more than 100 pixels are enough at any speed.
 */
function turnsPage({ total, speedX }: Drag, width: number): boolean {
  return Math.abs(total.x) > width * TURN_SHARE || speedX * Math.sign(total.x) > FLING_PX_PER_MS;
}

function useZoomArea(options: ZoomAreaOptions) {
  const area = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const attached = useRef<ZoomArea>(undefined);
  const latestOptions = useEffectEvent(() => options);

  useLayoutEffect(() => {
    if (!area.current) return;
    // Content and options are passed as functions because both change while the area stays
    // attached: the content ref moves to another element with each page turn.
    attached.current = attachZoomArea(
      area.current,
      () => content.current,
      () => latestOptions(),
    );
    // React calls this without its object, so `detach` must not rely on `this`.
    return attached.current.detach;
  }, []);

  // Created once, so effects that depend on the handle do not run again at each render. Until the
  // area is attached, the scale is 1.
  const [handle] = useState(() => ({
    resetZoom: (animated: boolean) => attached.current?.resetZoom(animated),
    getScale: () => attached.current?.getScale() ?? 1,
  }));
  return { area, content, handle };
}
