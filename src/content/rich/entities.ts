import { isRecord, type JsonRecord } from "../../foundation/json";
import { cutsPair } from "../text/characters";
import { isLinkAddress, LANG_RE, MAX_URL_LENGTH, USER_ID_RE } from "./links";
import {
  entityEnd,
  fitsBody,
  isBlockEntity,
  isInlineStyle,
  isKnownEntity,
  isReferenceEntity,
  type RichTextValue,
  type TextEntity,
} from "./value";

/** Counts raw entries, valid or not, so that a hostile list costs no more than an honest one. */
export const MAX_ENTITIES = 100;

const MAX_NAME_LENGTH = 32;
const MAX_FOREIGN_FIELDS = 8;

/** The one gate for entities: takes anything, gives a valid, conflict-free list in canonical order. */
export function validateEntities(body: string, raw: unknown): TextEntity[] {
  if (!Array.isArray(raw)) return [];
  const entities = raw.slice(0, MAX_ENTITIES).flatMap((entry) => parseOne(body, entry) ?? []);
  return dropConflicts(body, normalizeEntities(entities));
}

/** The body with whatever of `rawEntities` is valid for it. */
export function validRichText(body: string, rawEntities: unknown): RichTextValue {
  const entities = validateEntities(body, rawEntities);
  return entities.length > 0 ? { body, entities } : { body };
}

/** Sorts, and merges the runs of one style that touch or overlap. Checks nothing. */
export function normalizeEntities(entities: readonly TextEntity[]): TextEntity[] {
  const merged: TextEntity[] = [];
  const lastRuns = new Map<string, TextEntity>();
  for (const entity of entities.toSorted((a, b) => byPosition(a, b) || byType(a, b))) {
    const run = lastRuns.get(entity.type);
    if (run && entity.offset <= entityEnd(run)) {
      run.length = Math.max(run.length, entityEnd(entity) - run.offset);
      continue;
    }
    const copy = { ...entity };
    merged.push(copy);
    if (isInlineStyle(copy.type)) lastRuns.set(copy.type, copy);
  }
  return merged.sort(byPosition);
}

function byPosition(a: TextEntity, b: TextEntity): number {
  return a.offset - b.offset || b.length - a.length;
}

/** By code units, not by locale: the order decides conflicts, and all devices must agree on it. */
function byType(a: TextEntity, b: TextEntity): number {
  return Number(a.type > b.type) - Number(a.type < b.type);
}

function parseOne(body: string, raw: unknown): TextEntity | undefined {
  if (!isRecord(raw)) return undefined;
  const { type, offset, length, ...fields } = raw;
  if (typeof type !== "string" || type === "" || type.length > MAX_NAME_LENGTH) return undefined;
  if (!isInteger(offset) || !isInteger(length)) return undefined;
  const entity = { type, offset, length };
  if (!fitsBody(entity, body) || cutsPair(body, offset) || cutsPair(body, offset + length)) return undefined;

  const { lang, url, userId } = fields;
  switch (type) {
    case "pre":
      return typeof lang === "string" && LANG_RE.test(lang) ? { ...entity, lang } : entity;
    case "link":
      return isLinkAddress(url) ? { ...entity, url } : undefined;
    case "mention":
      return typeof userId === "string" && USER_ID_RE.test(userId) ? { ...entity, userId } : undefined;
    default:
      return isKnownEntity(entity) ? entity : { ...entity, ...foreignFields(fields) };
  }
}

function isInteger(value: unknown): value is number {
  return Number.isInteger(value);
}

/** What a newer build may have put on a type of its own, within bounds. */
function foreignFields(fields: JsonRecord): JsonRecord {
  const kept = Object.entries(fields).filter(
    ([name, value]) => name.length <= MAX_NAME_LENGTH && isSmallScalar(value),
  );
  return Object.fromEntries(kept.slice(0, MAX_FOREIGN_FIELDS));
}

function isSmallScalar(value: unknown): boolean {
  if (typeof value === "string") return value.length <= MAX_URL_LENGTH;
  return typeof value === "number" || typeof value === "boolean";
}

/** Of two entities in conflict the earlier one stays, whatever their types. */
function dropConflicts(body: string, entities: readonly TextEntity[]): TextEntity[] {
  const kept: TextEntity[] = [];
  for (const entity of entities) {
    if (isBlockEntity(entity) && !lineAligned(body, entity)) continue;
    if (!kept.some((earlier) => overlaps(earlier, entity) && excludeEachOther(earlier, entity))) {
      kept.push(entity);
    }
  }
  return kept;
}

function lineAligned(body: string, entity: TextEntity): boolean {
  const end = entityEnd(entity);
  const startsLine = entity.offset === 0 || body[entity.offset - 1] === "\n";
  return startsLine && (end === body.length || body[end] === "\n");
}

function overlaps(a: TextEntity, b: TextEntity): boolean {
  return a.offset < entityEnd(b) && b.offset < entityEnd(a);
}

function excludeEachOther(a: TextEntity, b: TextEntity): boolean {
  if (!isKnownEntity(a) || !isKnownEntity(b)) return false;
  return (
    a.type === "pre" ||
    b.type === "pre" ||
    (isBlockEntity(a) && isBlockEntity(b)) ||
    (isReferenceEntity(a) && isReferenceEntity(b))
  );
}
