/*
 * Checks the phone number helpers through their public functions: display, editing, conversion to
 * E.164, the starting region, and the order and search of countries. The cases use the real phone
 * metadata and country names, so a change in that data can alter an expected value.
 */
import { expect, it } from "vitest";
import { formatPhoneE164 } from "../formatPhone";
import { initialRegion, phoneCountries, searchPhoneCountries } from "./countries";
import { applyNumberInput, formatNational, toE164 } from "./numberInput";

// The third number has eleven digits and begins with 8, yet its plus marks another country. The
// fourth has twelve digits, which the Russian pattern does not accept.
it.each([
  ["+7 916 123-45-67", "+7 (916) 123-45-67"],
  ["89161234567", "+7 (916) 123-45-67"],
  ["+84912345678", "+84912345678"],
  ["+791612345678", "+791612345678"],
])("shows %s as %s", (text, shown) => {
  expect(formatPhoneE164(text)).toBe(shown);
});

it.each([
  ["+44", { region: "GB", national: "" }],
  ["+1", { region: "US", national: "" }],
  [" +49 151 23456789", { region: "DE", national: "15123456789" }],
  ["+7 7012345678", { region: "KZ", national: "7012345678" }],
  ["+7", { region: "RU", national: "" }],
  ["+", { region: "RU", national: "" }],
  ["(495) 1", { region: "RU", national: "4951" }],
  [formatNational("RU", "9161234567").replace(" ", ""), { region: "RU", national: "916123456" }],
  [`${formatNational("RU", "9161234567")}-`, { region: "RU", national: "9161234567" }],
])("a Russian number that is edited to %j becomes %j", (text, expected) => {
  // The previous digits are the same in each row. Removing the space leaves those ten digits in a
  // shorter text, so the last one goes too. The added hyphen makes the text longer, so no digit is
  // lost.
  expect(applyNumberInput("RU", text, "9161234567")).toEqual(expected);
});

it.each(["WS", "CV"] as const)(
  "shows the plain digits of a number in %s that cannot be formatted",
  (region) => {
    // The digits differ from the previous "0", so this call returns before it formats anything.
    // The next line tests the formatting itself.
    expect(applyNumberInput(region, "02", "0")).toEqual({ region, national: "02" });
    expect(formatNational(region, "02")).toBe("02");
  },
);

it("makes E.164 only of a possible length", () => {
  // Five digits are too few for Russia. The eleven-digit form begins with the trunk prefix 8,
  // which parsing removes.
  expect(["91612", "9161234567", "89161234567"].map((digits) => toE164("RU", digits))).toEqual([
    null,
    "+79161234567",
    "+79161234567",
  ]);
});

it("starts in the country of the account's number, or else of the device", () => {
  // The device's country comes in lower case, and "zz" is no supported region.
  const regions = [
    initialRegion("+4915123456789", "us"),
    initialRegion(null, "us"),
    initialRegion(null, "zz"),
  ];
  expect(regions).toEqual(["DE", "US", "RU"]);
});

it("sorts countries by their plain letters, and islands by their names", () => {
  const regionsIn = (language: string) => phoneCountries(language).map(({ region }) => region);
  // Åland stands between Afghanistan and Albania only because its ring is ignored.
  expect(regionsIn("en").slice(0, 3)).toEqual(["AF", "AX", "AL"]);
  const russian = regionsIn("ru");
  // Ascension sorts under "в", ahead of "г" for Germany. With its abbreviation kept it would sort
  // under "о", after Germany.
  expect(russian.indexOf("AC")).toBeLessThan(russian.indexOf("DE"));
});

it.each([
  [" +7 ", ["KZ", "RU"]],
  ["germ", ["DE"]],
  ["герман", ["DE"]],
  ["gb", ["GB"]],
])("finds %j", (query, regions) => {
  // The order matters here too: Kazakhstan comes before Russia by its Russian name.
  expect(searchPhoneCountries(phoneCountries("ru"), query).map(({ region }) => region)).toEqual(regions);
});
