/** Node's own `require`, reached in a way that no bundler follows into the page. */
export function nodeRequire(): NodeJS.Require {
  return process.getBuiltinModule("node:module").createRequire(`${process.cwd()}/`);
}
