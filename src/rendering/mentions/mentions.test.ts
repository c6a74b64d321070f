/*
 * Checks the path of a mention from choice to message: finding candidates, inserting a label,
 * turning the draft into markdown and back, and labelling the result. The cases centre on
 * boundaries, such as where a word, a fence or a piece of markup ends, and where the caret lands
 * when text before it shrinks.
 */
import { describe, expect, it } from "vitest";
import { fromMarkdown, toMarkdown } from "../../content/richText";
import { collapseMentionMarkup, expandDraftMentions } from "./draftMentions";
import {
  activeMentionQuery,
  filterMentionCandidates,
  insertMention,
  type MentionLookup,
  mentionCandidates,
} from "./mentionCandidates";
import { mentionLabel } from "./mentionLabel";

const ANNA = "[Anna](zuna://user/a1)";
const ANNA_LEE = "[Anna Lee](zuna://user/a2)";

describe("expanding a draft's mentions", () => {
  // Two users share the label "Anna", and the first must win. The empty label must be passed over,
  // or a lone "@" would become a link.
  const remembered = [
    { userId: "a1", label: "Anna" },
    { userId: "a2", label: "Anna Lee" },
    { userId: "namesake", label: "Anna" },
    { userId: "nobody", label: "" },
  ];

  it.each([
    ["the longest label that fits", "@Anna Lee, @Anna Leeds", `${ANNA_LEE}, ${ANNA} Leeds`],
    ["between italic markers", "__@Anna__", `__${ANNA}__`],
    [
      "nothing inside a word",
      "a@Anna _@Anna @@Anna @Anna_ @Annaя @ ",
      "a@Anna _@Anna @@Anna @Anna_ @Annaя @ ",
    ],
    ["nothing in a fence", "  ```@Anna\n@Anna\n```\n@Anna", `  \`\`\`@Anna\n@Anna\n\`\`\`\n${ANNA}`],
  ])("expands %s", (_, draft, expanded) => {
    expect(expandDraftMentions(draft, remembered)).toBe(expanded);
  });

  it("keeps the link of an italic mention through an edit", () => {
    // The comparison is made on rich text, after the markdown has been collapsed for editing and
    // expanded again.
    const sent = fromMarkdown(`hi __${ANNA}__`);
    const draft = collapseMentionMarkup(toMarkdown(sent), 0)!;
    expect(fromMarkdown(expandDraftMentions(draft.text, draft.mentions))).toEqual(sent);
  });
});

describe("collapsing markup", () => {
  // Each markup is 22 units long and becomes 5, which removes 17. The first starts at 2 and the
  // second at 25.
  const text = `x\n${ANNA} ${ANNA}!`;

  // At 15 the caret has 13 units of markup before it, 8 more than the label, so it moves to 7. At
  // 40 it loses 17 for the first and 15 - 5 = 10 for the second, which gives 13.
  it.each([
    ["before it", 2, 2],
    ["near its start", 5, 5],
    ["deep inside it", 15, 7],
    ["inside the second", 40, 13],
    ["after both", text.length, 14],
  ])("moves a caret %s", (_, caret, moved) => {
    const mention = { userId: "a1", label: "Anna" };
    expect(collapseMentionMarkup(text, caret)).toEqual({
      text: "x\n@Anna @Anna!",
      caret: moved,
      mentions: [mention, mention],
    });
  });

  it("finds none in an open fence", () => {
    expect(collapseMentionMarkup(`\`\`\`\n${ANNA}`, 0)).toBeNull();
  });
});

describe("choosing whom to mention", () => {
  const cards: Record<string, ReturnType<MentionLookup["card"]>> = {
    both: { displayName: "Card name" },
    handle: { userName: "handle" },
    friend: { userName: "friend" },
    gone: { displayName: "Gone", isDeleted: true },
  };
  // The user is in both lists and must appear in neither result; "nameless" has no card and is
  // dropped for want of a name.
  const sources = {
    members: [
      { userId: "me", displayName: "Me" },
      { userId: "both", displayName: "Olga Алёна" },
      { userId: "handle", displayName: "" },
      { userId: "gone", displayName: "Gone" },
    ],
    contacts: ["friend", "both", "nameless", "me"].map((userId) => ({ userId })),
    myUserId: "me",
    lookup: { card: (userId: string) => cards[userId] },
  };
  const inGroup = mentionCandidates({ ...sources, chatType: "group" });

  it("offers members before contacts, each once, and in a direct chat only contacts", () => {
    // "handle" is a member known only by a user name and gets the general word for a member,
    // whereas the contact "friend" is called by the user name.
    expect(inGroup).toEqual([
      { userId: "both", name: "Olga Алёна" },
      { userId: "handle", name: "Участник", userName: "handle" },
      { userId: "friend", name: "friend", userName: "friend" },
    ]);
    const direct = mentionCandidates({ ...sources, chatType: "direct" });
    expect(direct.map(({ name }) => name)).toEqual(["friend", "Card name"]);
  });

  // Case and the difference between "ё" and "е" are ignored. "han" finds a user name that the
  // shown name does not contain.
  it.each([
    ["АЛЕ", ["both"]],
    ["алё", ["both"]],
    ["han", ["handle"]],
    ["lga", []],
  ])("matches %s against the starts of words", (query, userIds) => {
    expect(filterMentionCandidates(inGroup, query).map(({ userId }) => userId)).toEqual(userIds);
  });

  it.each([
    ["@", 1, { start: 0, query: "" }],
    ["hi @anna", 6, { start: 3, query: "an" }],
    ["a@b", 3, null],
    ["@an ", 4, null],
    ["hi @an", -1, null],
  ])("reads the query of %j at %i", (text, caret, query) => {
    expect(activeMentionQuery(text, caret)).toEqual(query);
  });

  it.each([
    ["Anna [work]\n(old)", "Anna work old"],
    ["[]", "user"],
  ])("puts the name %j in place of the query", (name, label) => {
    // The caret follows 3 units of text, the "@", the label and a space, hence the label's length
    // plus 5.
    expect(insertMention("hi @an!", { start: 3, query: "an" }, { userId: "a1", name })).toEqual({
      text: `hi @${label} !`,
      caret: label.length + 5,
      mention: { userId: "a1", label },
    });
  });
});

// A name that is still known is used even for a deleted user; the text for the unnamed needs both
// a deletion and no name.
it.each([
  [undefined, "@written"],
  [{ userName: "anna" }, "@anna"],
  [{ displayName: "Anna", userName: "anna", isDeleted: true }, "@Anna"],
  [{ isDeleted: true }, "unknown"],
])("labels a mention of %j as %s", (entry, label) => {
  expect(mentionLabel(entry, "written", "unknown")).toBe(label);
});
