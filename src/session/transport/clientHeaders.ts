/*
 * Builds the headers that describe the app and its language; the API client and the endpoint probe
 * ask for them anew on each attempt.
 */
import { getLanguage } from "../../foundation/i18n/translate";
import { getAppBuild, getAppStore, getAppVersionName } from "../device/appBuild";
import { getDeviceLocale } from "../device/deviceLocale";

export function localeHeaders(): Record<string, string> {
  const lang = getLanguage();
  const { country } = getDeviceLocale();
  // Spreading a falsy value adds nothing, so an unknown language or country leaves its header out.
  return { ...(lang && { "X-App-Lang": lang }), ...(country && { "X-App-Country": country }) };
}

export function appHeaders(): Record<string, string> {
  return {
    "X-App-Store": getAppStore(),
    "X-App-Version": getAppVersionName(),
    "X-App-Build": String(getAppBuild()),
  };
}

export function clientHeaders(): Record<string, string> {
  return { ...localeHeaders(), ...appHeaders() };
}
