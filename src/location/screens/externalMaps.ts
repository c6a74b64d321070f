import { t } from "../../foundation/i18n/translate";
import { ActionSheetIOS, Linking } from "../../foundation/trackedToolkit";
import { os } from "../../platform/device";
import type { GeoPoint } from "../geoPoint";

type MapApp = "system" | "apple" | "google" | "yandex" | "dgis";

export interface ExternalMapLink {
  app: MapApp;
  url: string;
}

export const appLabel = (app: MapApp) => t(`geo.openIn.${app}`);

/** A number this near 0 would be written with an exponent, which no map app reads. */
const decimal = (degrees: number) => (Math.abs(degrees) < 1e-6 ? "0" : String(degrees));

export function externalMapLinks(
  { lat, lon }: GeoPoint,
  label: string | undefined,
  platform: string,
): ExternalMapLink[] {
  const latLon = `${decimal(lat)},${decimal(lon)}`;
  const lonLat = `${decimal(lon)},${decimal(lat)}`;
  // The label is a peer's text, and half a surrogate pair in it would make the encoding throw.
  const name = encodeURIComponent((label || latLon).replace(/\p{Surrogate}/gu, ""));
  if (platform === "android") return [{ app: "system", url: `geo:${latLon}?q=${latLon}(${name})` }];
  return [
    { app: "apple", url: `maps://?ll=${latLon}&q=${name}` },
    { app: "google", url: `comgooglemaps://?q=${latLon}&center=${latLon}` },
    { app: "yandex", url: `yandexmaps://maps.yandex.ru/?pt=${lonLat}&z=16` },
    { app: "dgis", url: `dgis://2gis.ru/geo/${lonLat}` },
  ];
}

async function open(link: ExternalMapLink | undefined): Promise<void> {
  if (link)
    await Linking.openURL(link.url).catch((error) => console.warn("[geo] нет приложения карт:", error));
}

const isInstalled = async ({ app, url }: ExternalMapLink) =>
  app === "apple" || Linking.canOpenURL(url).catch(() => false);

/** Android chooses the app by itself; elsewhere the user does. */
export async function openInMaps(point: GeoPoint, label?: string): Promise<void> {
  const links = externalMapLinks(point, label, os);
  if (os === "android") return open(links[0]);

  const installed = await Promise.all(links.map(isInstalled));
  const offered = links.filter((_, index) => installed[index]);
  ActionSheetIOS.showActionSheetWithOptions(
    {
      options: [...offered.map(({ app }) => appLabel(app)), t("common.cancel")],
      cancelButtonIndex: offered.length,
    },
    (index) => void open(offered[index]),
  );
}
