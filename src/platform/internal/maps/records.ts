import type { Feature, FeatureCollection } from "geojson";
import type { ReactNode, Ref } from "react";
import type { StyleProp, ViewStyle } from "react-native";

export type LonLat = [longitude: number, latitude: number];

export interface MapPadding {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

export interface Camera {
  center: LonLat;
  zoom: number;
}

export interface CameraMove {
  center: LonLat;
  zoom?: number;
  padding?: MapPadding;
  durationMs: number;
}

export interface MapHandle {
  /** Goes no deeper than the style's `metadata.detailZoom`. */
  setCamera(move: CameraMove): void;
  fitBounds(southWest: LonLat, northEast: LonLat, padding: number | MapPadding, durationMs: number): void;
  getCenter(): Promise<LonLat | null>;
}

export interface MapEvents {
  onPress?(event: { coordinates?: LonLat }): void;
  onFinishLoading?(): void;
  onRegionChange?(event: { center?: LonLat; zoom?: number; userInteraction: boolean }): void;
}

export interface MapViewProps extends MapEvents {
  ref?: Ref<MapHandle>;
  styleUrl: string;
  initialCamera?: Camera;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

export interface MapMarkerProps {
  coordinates: LonLat;
  /** The point of the marker that stands on the place, in fractions of its own size. */
  anchor: { x: number; y: number };
  children: ReactNode;
}

export interface MapSourceHandle {
  getClusterExpansionZoom(feature: Feature): Promise<number>;
}

export interface SourceDescription {
  id: string;
  data: FeatureCollection;
  cluster?: boolean;
  clusterRadius?: number;
}

export interface MapSourceProps extends SourceDescription {
  ref?: Ref<MapSourceHandle>;
  onPress?(features: Feature[]): void;
  children: ReactNode;
}

/** It is written in the terms of a map style. Once a layer is shown, only its paint may change. */
export interface LayerDescription {
  id: string;
  type: "circle" | "symbol";
  filter?: unknown[];
  paint?: object;
  layout?: object;
}

export interface MapLayerProps {
  layer: LayerDescription;
}

export interface SnapshotRequest extends Camera {
  widthPx: number;
  heightPx: number;
  styleUrl: string;
}
