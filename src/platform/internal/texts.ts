/*
 * Holds the wording of the layer's own dialogs and buttons in Russian and English, and hands out
 * the whole set for the current language. The Russian table sets the shape that the English one
 * must match, so a key missing there is a type error. The language is looked up on each call, and
 * a caller that keeps the result keeps the words of that moment.
 */
import { useLayerAppearance } from "./layerAppearance";

/**
 * Without `as const` the values have the type string, which lets `en` put other words under the
 * same keys.
 */
const ru = {
  ok: "OK",
  cancel: "Отмена",
  close: "Закрыть",
  otherTabTitle: "Zuna уже открыта в другой вкладке",
  otherTabHint: "Перейдите в неё или закройте её, чтобы продолжить здесь.",
  mute: "Выключить микрофон",
  unmute: "Включить микрофон",
  hangUp: "Завершить",
  shareTitle: "Поделиться",
  copy: "Копировать",
  copied: "Скопировано",
  copyFailed: "Не удалось скопировать",
  settingsTitle: "Настройки сайта",
  settingsHint: "Разрешения меняются в браузере: нажмите на значок слева от адреса страницы.",
  signInTitle: (provider: string) => `Вход через ${provider}`,
  signInHint: "Введите имя аккаунта, под которым хотите войти.",
  signIn: "Войти",
  accountName: "Имя аккаунта",
  yandex: "Яндекс",
  contactsTitle: "Доступ к контактам",
  contactsHint: "У браузера нет телефонной книги. Выберите файл контактов (.vcf) или продолжите без них.",
  contactsChooseFile: "Выбрать файл",
  contactsEmptyBook: "Продолжить без контактов",
  contactsRefuse: "Запретить",
  contactsUnreadable: "В этом файле нет контактов",
};

const en: typeof ru = {
  ok: "OK",
  cancel: "Cancel",
  close: "Close",
  otherTabTitle: "Zuna is already open in another tab",
  otherTabHint: "Switch to that tab, or close it to go on here.",
  mute: "Mute",
  unmute: "Unmute",
  hangUp: "Hang up",
  shareTitle: "Share",
  copy: "Copy",
  copied: "Copied",
  copyFailed: "Could not copy",
  settingsTitle: "Site settings",
  settingsHint: "Permissions are changed in the browser: press the icon to the left of the page address.",
  // The parameter gets its type from the same entry of `ru`.
  signInTitle: (provider) => `Sign in with ${provider}`,
  signInHint: "Enter the name of the account to sign in with.",
  signIn: "Sign in",
  accountName: "Account name",
  yandex: "Yandex",
  contactsTitle: "Access to contacts",
  contactsHint: "A browser has no phone book. Choose a contacts file (.vcf) or go on without one.",
  contactsChooseFile: "Choose a file",
  contactsEmptyBook: "Continue without contacts",
  contactsRefuse: "Don’t allow",
  contactsUnreadable: "This file holds no contacts",
};

/** The layer's own few words, in the language that the shell has set. */
export function texts(): typeof ru {
  // Any value other than "ru" gives English.
  return useLayerAppearance.getState().language === "ru" ? ru : en;
}
