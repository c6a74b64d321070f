import { useEffect, useMemo, useState } from "react";
import { PixelRatio } from "../../../foundation/trackedToolkit";
import { CanvasView } from "../../../platform/canvasView";
import { shallow } from "../../../platform/store";
import type { FrameLayout } from "../crop/layouts";
import type { InkLayer, TextObject } from "../document/editDoc";
import type { Rect, Size } from "../document/geometry";
import { renderStack, type StackItem } from "../document/renderStack";
import { drawLayers, drawThrough, type InkContext } from "../ink/drawInk";
import { clipTo, type Drawing, drawUnder } from "../ink/raster";
import { strokeRenderSpec } from "../ink/strokeSpec";
import { usePhotoEditFonts } from "../text/fontLoader";
import type { StageProps } from "./Stage";
import { createStackPainter, type StackPainter } from "./stackPainter";
import { useReleased } from "./useReleased";

interface PhotoStackProps extends Omit<StageProps, "disabled"> {
  layout: FrameLayout;
  size: Size;
  /** The stroke under the finger. */
  live?: InkLayer | null;
  /** This text is being typed, and is left out. */
  hiddenId?: string | null;
  /** This text is about to be moved. */
  liftedId?: string | null;
}

/**
 * The crop of the photo with its ink and texts. What a finger moves has a sheet of its own between sheets
 * that stand still, so a frame costs the same however full the document is.
 */
export function PhotoStack({ image, blur, doc, layout, size, live, hiddenId, liftedId }: PhotoStackProps) {
  const { source, layers, objects } = doc;
  const { matrix, frame } = layout;
  const pixelRatio = PixelRatio.get();
  const painter = useReleased(
    useMemo(
      () => createStackPainter({ image, blur, source, matrix, size, pixelRatio }),
      [image, blur, source, matrix, size, pixelRatio],
    ),
  );
  const items = useMemo(
    () => renderStack({ layers, objects }).filter((item) => idOf(item) !== hiddenId),
    [layers, objects, hiddenId],
  );
  useEffect(() => painter.keepOnly(items), [painter, items]);

  const lifted = items.findIndex((item) => idOf(item) === liftedId);
  const sheets =
    lifted < 0 ? [items] : [items.slice(0, lifted), items.slice(lifted, lifted + 1), items.slice(lifted + 1)];
  return (
    <>
      {sheets.map(
        (onSheet, index) =>
          (index === 0 || onSheet.length > 0) && (
            <ItemSheet key={index} painter={painter} frame={frame} items={onSheet} withPhoto={index === 0} />
          ),
      )}
      {live?.kind === "stroke" && <LiveStroke stroke={live} layout={layout} context={{ blur, source }} />}
      {live?.kind === "erase" && <LiveEraser eraser={live} layout={layout} painter={painter} items={items} />}
    </>
  );
}

// Ink has no id, and must match neither a missing nor a null one.
const idOf = (item: StackItem) => (item.kind === "object" ? item.object.id : "");

const contentsOf = (item: StackItem): readonly (InkLayer | TextObject)[] =>
  item.kind === "ink" ? [...item.layers, ...item.laterErasers] : [item.object];

/** The array of the last render, for as long as the new one has the same elements. */
function useStableArray<Element>(array: readonly Element[]): readonly Element[] {
  const [stable, setStable] = useState(array);
  if (shallow(stable, array)) return stable;
  setStable(array);
  return array;
}

interface SheetProps {
  frame: Rect;
  draw: Drawing;
  deps: readonly unknown[];
  testID?: string;
}

/** A canvas that counts in the stage's points but is no larger than the frame, since every pixel costs. */
function Sheet({ frame, draw, deps, testID }: SheetProps) {
  const ratio = PixelRatio.get();
  // On whole pixels, so that the kept rasters are copied and not resampled.
  const [left, top] = [Math.floor(frame.x * ratio) / ratio, Math.floor(frame.y * ratio) / ratio];
  return (
    <CanvasView
      testID={testID}
      style={{
        position: "absolute",
        left,
        top,
        width: Math.ceil(frame.w) + 1,
        height: Math.ceil(frame.h) + 1,
      }}
      deps={[frame, ...deps]}
      draw={(canvas) => {
        canvas.translate(-left, -top);
        clipTo(canvas, frame);
        draw(canvas);
      }}
    />
  );
}

function ItemSheet({
  painter,
  frame,
  items,
  withPhoto,
}: {
  painter: StackPainter;
  frame: Rect;
  items: readonly StackItem[];
  withPhoto: boolean;
}) {
  const contents = useStableArray(items.flatMap(contentsOf));
  const fonts = usePhotoEditFonts(({ status }) => status);
  return (
    <Sheet
      testID={withPhoto ? "photo-sheet" : undefined}
      frame={frame}
      deps={[painter, contents, fonts]}
      draw={(canvas) => {
        if (withPhoto) painter.paintPhoto(canvas);
        painter.paintItems(canvas, items);
      }}
    />
  );
}

function LiveStroke({
  stroke,
  layout,
  context,
}: {
  stroke: InkLayer;
  layout: FrameLayout;
  context: InkContext;
}) {
  const draw: Drawing = (canvas) =>
    drawUnder(canvas, layout.matrix, () => drawLayers(canvas, [stroke], context));
  return <Sheet frame={layout.frame} deps={[stroke, context.blur]} draw={draw} />;
}

/** An eraser leaves the photo and the texts. So while it moves it paints those, and no group of ink is drawn anew. */
function LiveEraser({
  eraser,
  layout,
  painter,
  items,
}: {
  eraser: InkLayer;
  layout: FrameLayout;
  painter: StackPainter;
  items: readonly StackItem[];
}) {
  const withoutInk = useReleased(
    useMemo(() => painter.flatten(items.filter(({ kind }) => kind === "object")), [painter, items]),
  );
  const draw: Drawing = (canvas) =>
    drawUnder(canvas, layout.matrix, () =>
      drawThrough(canvas, strokeRenderSpec(eraser), (mask) =>
        drawUnder(mask, layout.inverse, withoutInk.paint),
      ),
    );
  return <Sheet frame={layout.frame} deps={[eraser, withoutInk]} draw={draw} />;
}
