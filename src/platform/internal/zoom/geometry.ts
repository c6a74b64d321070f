export interface Point {
  x: number;
  y: number;
}

export interface Box {
  w: number;
  h: number;
}

/** The offsets are measured from the centre of the viewport, as is every point that the rules are given. */
export interface ZoomState {
  scale: number;
  x: number;
  y: number;
}

export interface ZoomRules {
  zoomAt(zoom: ZoomState, factor: number, point: Point, content: Box, viewport: Box): ZoomState;
  toggleZoom(zoom: ZoomState, point: Point, content: Box, viewport: Box): ZoomState;
  clampPan(zoom: ZoomState, content: Box, viewport: Box): ZoomState;
  wheelZoomFactor(deltaY: number): number;
}
