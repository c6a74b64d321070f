import { nextTurn } from "../../clock";

export interface DeviceContact {
  givenName: string;
  familyName: string;
  displayName: string;
  phoneNumbers: string[];
}

interface Property {
  name: string;
  /** Still escaped. */
  value: string;
}

/** These take a few milliseconds, after which the page gets its turn. */
const CARDS_A_TURN = 200;

/**
 * The contacts of a .vcf file of version 2.1, 3 or 4, in its order. The file may come from anybody, so each line is
 * looked at once, however the cards are broken.
 */
export async function parseVcards(file: string): Promise<DeviceContact[]> {
  const contacts: DeviceContact[] = [];
  let card: string[] | undefined;
  // A long line goes on in one that begins with a blank.
  for (const line of file.replace(/\r?\n[ \t]/g, "").split(/\r?\n/)) {
    if (!card) {
      if (/^BEGIN:VCARD\s*$/i.test(line)) card = [];
    } else if (!/^END:VCARD/i.test(line)) {
      card.push(line);
    } else {
      contacts.push(toContact(propertiesOf(card)));
      card = undefined;
      if (contacts.length % CARDS_A_TURN === 0) await nextTurn();
    }
  }
  return contacts;
}

export function toVcard(displayName: string, numbers: readonly string[]): string {
  const name = escapeValue(displayName);
  const phones = numbers.map((number) => `TEL;TYPE=CELL:${escapeValue(number)}`);
  return ["BEGIN:VCARD", "VERSION:3.0", `N:;${name};;;`, `FN:${name}`, ...phones, "END:VCARD", ""].join(
    "\r\n",
  );
}

function toContact(properties: Property[]): DeviceContact {
  const valuesOf = (wanted: string) =>
    properties.filter(({ name }) => name === wanted).map(({ value }) => value);
  const [familyName = "", givenName = ""] = (valuesOf("N")[0] ?? "").split(/(?<!\\);/).map(unescapeValue);
  return {
    givenName,
    familyName,
    displayName: unescapeValue(valuesOf("FN")[0] ?? "") || `${givenName} ${familyName}`.trim(),
    phoneNumbers: valuesOf("TEL")
      .map((value) => unescapeValue(value).replace(/^tel:/i, ""))
      .filter(Boolean),
  };
}

function propertiesOf(lines: string[]): Property[] {
  const properties: Property[] = [];
  for (let at = 0; at < lines.length; at++) {
    const [, name, parameters = "", value = ""] =
      /^(?:[\w-]+\.)?([\w-]+)(;[^:]*)?:(.*)$/s.exec(lines[at] ?? "") ?? [];
    if (!name) continue;
    const parts = [value];
    const isQuoted = /QUOTED-PRINTABLE/i.test(parameters);
    // After a closing "=" such a value goes on in the next line.
    while (isQuoted && parts.at(-1)?.endsWith("=")) parts.push(lines[++at] ?? "");
    const quoted = () => decodeQuoted(parts.map((part) => part.replace(/=$/, "")).join(""));
    properties.push({ name: name.toUpperCase(), value: isQuoted ? quoted() : value });
  }
  return properties;
}

/** How Android writes every name that is not plain Latin. */
function decodeQuoted(value: string): string {
  return value.replace(/(=[0-9A-F]{2})+/gi, (run) => {
    const bytes = Uint8Array.from(run.slice(1).split("="), (hex) => Number.parseInt(hex, 16));
    return new TextDecoder().decode(bytes);
  });
}

function unescapeValue(value: string): string {
  return value.replace(/\\(.)/g, (_, mark: string) => (mark.toLowerCase() === "n" ? " " : mark)).trim();
}

function escapeValue(value: string): string {
  return value.replace(/[\\;,]/g, "\\$&").replace(/\r\n|[\r\n]/g, "\\n");
}
