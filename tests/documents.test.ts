/*
 * Collects every backquoted path under the listed folders from three documents and expects each to
 * exist in the working directory.
 */
import { existsSync, readFileSync } from "node:fs";
import { expect, it } from "vitest";

it.each(["README.md", "CONTRIBUTING.md", "docs/architecture.md"])(
  "%s names only files that exist",
  (name) => {
    const paths =
      readFileSync(name, "utf8").match(/(?<=`)(?:src|backend|tests|bench|tools)\/[\w./]*(?=`)/g) ?? [];
    expect(paths.filter((path) => !existsSync(path))).toEqual([]);
  },
);
