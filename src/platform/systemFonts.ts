// Both are bundled (internal/page/page.css), so that every machine shows the same.
export const SYSTEM_FONT = '"Roboto Variable", sans-serif';
export const SYSTEM_MONOSPACE = '"Roboto Mono Variable", monospace';
