/*
 * Joins the text families into one list, from which both the run-time bundles and the compile-time
 * key type are derived. `registerAllBundles` asks for one bundle per supported language and hands
 * it to the translator, which takes no more than the key type from here. A new family has to be
 * imported and also put in the list; until then its keys are neither typed nor translated, and the
 * bundle test finds a file without keys.
 */
import type { Bundle, SupportedLanguage } from "./languages";
import adminLogin from "./texts/adminLogin.json";
import auth from "./texts/auth.json";
import backup from "./texts/backup.json";
import bootstrap from "./texts/bootstrap.json";
import bubble from "./texts/bubble.json";
import call from "./texts/call.json";
import calls from "./texts/calls.json";
import chats from "./texts/chats.json";
import common from "./texts/common.json";
import contacts from "./texts/contacts.json";
import contactsDisclosure from "./texts/contactsDisclosure.json";
import deleteAccount from "./texts/deleteAccount.json";
import deviceLink from "./texts/deviceLink.json";
import devices from "./texts/devices.json";
import errors from "./texts/errors.json";
import gallery from "./texts/gallery.json";
import geo from "./texts/geo.json";
import groupCall from "./texts/groupCall.json";
import logout from "./texts/logout.json";
import mood from "./texts/mood.json";
import notif from "./texts/notif.json";
import payment from "./texts/payment.json";
import peerSecurity from "./texts/peerSecurity.json";
import photoEdit from "./texts/photoEdit.json";
import pin from "./texts/pin.json";
import premium from "./texts/premium.json";
import presence from "./texts/presence.json";
import primarySwitch from "./texts/primarySwitch.json";
import profile from "./texts/profile.json";
import profileLink from "./texts/profileLink.json";
import pushTest from "./texts/pushTest.json";
import report from "./texts/report.json";
import screens from "./texts/screens.json";
import security from "./texts/security.json";
import service from "./texts/service.json";
import settings from "./texts/settings.json";
import share from "./texts/share.json";
import sharedMedia from "./texts/sharedMedia.json";
import streak from "./texts/streak.json";
import tabs from "./texts/tabs.json";
import time from "./texts/time.json";
import units from "./texts/units.json";
import update from "./texts/update.json";
import userCard from "./texts/userCard.json";
import vendorPermissions from "./texts/vendorPermissions.json";
import videoNote from "./texts/videoNote.json";
import web from "./texts/web.json";
import welcome from "./texts/welcome.json";

/** A family keeps each text beside its translation; the compiler refuses one that lacks a language. */
type Family = Record<string, Record<SupportedLanguage, string>>;

/**
 * `satisfies` checks the families without widening them, so their literal keys survive for
 * `TextKey`; a plain `Family[]` annotation would turn that type into `string`. If two families
 * held the same key, the later one in this list would win.
 */
const families = [
  adminLogin,
  auth,
  backup,
  bootstrap,
  bubble,
  call,
  calls,
  chats,
  common,
  contacts,
  contactsDisclosure,
  deleteAccount,
  deviceLink,
  devices,
  errors,
  gallery,
  geo,
  groupCall,
  logout,
  mood,
  notif,
  payment,
  peerSecurity,
  photoEdit,
  pin,
  premium,
  presence,
  primarySwitch,
  profile,
  profileLink,
  pushTest,
  report,
  screens,
  security,
  service,
  settings,
  share,
  sharedMedia,
  streak,
  tabs,
  time,
  units,
  update,
  userCard,
  vendorPermissions,
  videoNote,
  web,
  welcome,
] as const satisfies readonly Family[];

/**
 * The conditional is there to spread over the union. A plain `keyof` of a union gives just the
 * keys its members share, which for families with separate keys is `never`.
 */
type KeysOfEach<T> = T extends unknown ? keyof T : never;

/** Every key that the program brings a text for. */
export type TextKey = KeysOfEach<(typeof families)[number]>;

/**
 * Builds a new object at every call.
 */
export function bundleOf(language: SupportedLanguage): Bundle {
  const entries = families.flatMap((family: Family) => Object.entries(family));
  // For "en", an entry "a.b" with the texts { ru: "x", en: "y" } becomes "a.b": "y".
  return Object.fromEntries(entries.map(([key, texts]) => [key, texts[language]]));
}
