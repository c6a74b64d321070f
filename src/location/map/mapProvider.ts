// This folder draws maps, and gets the token that the backend's own maps ask for. Screens take every part of a
// map from the provider of this file, and never from the platform.
import { useTheme } from "../../foundation/theme";
import { setMapRequestHeader, takeMapSnapshot } from "../../platform/maps";
import { appConfig, useAppConfigStore } from "../../session/config/appConfigStore";
import { getApiBaseUrl } from "../../session/transport/endpointStore";
import type { GeoPoint } from "../geoPoint";
import { toLonLat } from "./coordinates";
import { MapLibreClusterLayer } from "./MapLibreClusterLayer";
import { MapLibreMap, MapLibreMarker } from "./MapLibreMap";
import { MapLibreUserDot } from "./MapLibreUserDot";

interface SnapshotOptions {
  center: GeoPoint;
  widthPx: number;
  heightPx: number;
  zoom: number;
  styleUrl: string;
}

/** Answers with the uri of a picture, or with null when there is none. */
export async function snapshotMapLibre({ center, ...rest }: SnapshotOptions): Promise<string | null> {
  try {
    return (await takeMapSnapshot({ center: toLonLat(center), ...rest })) || null;
  } catch (error) {
    console.warn("[map] снимок карты не удался:", error);
    return null;
  }
}

/** The header goes only with requests to the API's origin. An empty value removes it. */
export function setMapLibreRequestHeader(name: string, value: string | null | undefined): void {
  try {
    setMapRequestHeader(name, value || null, getApiBaseUrl());
  } catch (error) {
    console.warn(`[map] не удалось обновить заголовок ${name} карты:`, error);
  }
}

const PROVIDERS = {
  maplibre: {
    GeoMap: MapLibreMap,
    GeoMarker: MapLibreMarker,
    GeoClusterLayer: MapLibreClusterLayer,
    GeoUserDot: MapLibreUserDot,
    snapshotMap: snapshotMapLibre,
    setRequestHeader: setMapLibreRequestHeader,
  },
};

type MapProviderName = keyof typeof PROVIDERS;
export type MapProvider = (typeof PROVIDERS)[MapProviderName];

/** There is one provider, and it also serves a configuration that names another. */
export const resolveMapProviderName = (_name?: string): MapProviderName => "maplibre";

export const mapProvider = (): MapProvider => PROVIDERS[resolveMapProviderName(appConfig().mapProvider)];

/** It is empty when no style is configured. */
export function mapStyleUrl(dark: boolean): string {
  const config = appConfig();
  return (dark && config.mapStyleDarkUrl) || config.mapStyleUrl;
}

/** Follows both the look and the configuration. */
export function useMapStyleUrl(): string {
  const isDark = useTheme().scheme === "dark";
  return useAppConfigStore(() => mapStyleUrl(isDark));
}
